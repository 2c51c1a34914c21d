/** Returns the list with the named members in their new order; the others stay where they are. */
export function reordered(all: readonly number[], named: readonly number[]): number[] {
  const moved = [...new Set(named)].filter((id) => all.includes(id))
  const slots = new Set(moved)
  return all.map((id) => (slots.has(id) ? moved.shift()! : id))
}
