/** What the next dialog of a series is about, such as "1/2 · 王老师". */
let announced = ''

export const announceTurn = (turn: string) => (announced = turn)

/** Returns it to the dialog that opens first. Those that open from it are about something else. */
export function takeTurn() {
  const turn = announced
  announced = ''
  return turn
}
