/** The player of each lesson type. A type without one is shown to its author, and offered to nobody for playing. */
const players: Partial<Record<number, string>> = {}

interface Playable {
  ID: number
  Type: number
}

export const canPlay = (type: number) => players[type] !== undefined

/** The address that plays a lesson. `query` tells the player who opened it, and where to come back to. */
export function playRoute({ ID, Type }: Playable, query: Record<string, string>): string {
  return `${players[Type]}?${new URLSearchParams({ lid: String(ID), ...query })}`
}
