/**
 * Returns where an element's link leads after its lesson's pages have changed from `before` to `after`, given as IDs in their
 * order: a page number follows its page. If that is gone, the link says so to the author, and players follow no such text.
 */
export function linkAfter(Link: string, before: readonly number[], after: readonly number[], gone = `【原第${Link.trim()}页】`) {
  const page = /^\s*\d+\s*$/.test(Link) ? before[Number(Link) - 1] : undefined
  // An author may link to a page that is still to come.
  return page === undefined ? Link : String(after.indexOf(page) + 1 || gone)
}
