/** Extends a query for the IDs of posts so that it also selects all replies below them. */
export const withRepliesSql = (posts: string) => `WITH RECURSIVE thread(ID) AS (${posts}
  UNION SELECT b.ID FROM bbs b JOIN thread ON b.Pid = thread.ID) SELECT ID FROM thread`
