/** Returns whether a text contains what was typed. Capitals and blanks at the ends of what was typed don't count. */
export const contains = (text: string, typed: string) => text.toUpperCase().includes(typed.trim().toUpperCase())
