/** The refusal to judge characters that the server can't read. A child's writing is then kept for his teacher. */
export const unreadableCharacters = '服务器还不认识这些字！'
