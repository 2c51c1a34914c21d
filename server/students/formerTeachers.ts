import type { Selectlesson } from '../../records/selectlesson'
import { closedLessons } from '../access/lessons'
import type { ServerContext } from '../db/context'
import type { Account } from '../db/tables'
import { idsOf } from '../http/values'

/**
 * Runs `change`, which gives a student another teacher or none. He keeps the lessons that he would lose with the former one:
 * they become assignments of that teacher, who can take them back.
 */
export function keepLessons(context: ServerContext, { ID, Pid, Role }: Account, change: () => void) {
  const { films, selectlessons } = context.tables
  const assignments = new Map(selectlessons.where({ Userid: ID }).map((row) => [row.Lessonid, row.ID]))
  const held = [...assignments.keys(), ...films.where({ Userid: ID }).flatMap(({ Lids }) => idsOf(Lids))]
  const closed = () => closedLessons(context, { ID, Role }, held)
  const closedBefore = closed()
  change()
  for (const Lessonid of closed().filter((id) => !closedBefore.includes(id))) {
    const assignment: Partial<Selectlesson> = { Userid: ID, Lessonid, Giverid: Pid }
    const present = assignments.get(Lessonid)
    if (present) selectlessons.update(present, assignment)
    else selectlessons.insert(assignment)
  }
}
