import { leavesSteps, type Lessonstep, stepLimits, stepSettings } from '../../records/lessonstep'
import { type Body, pick } from '../../records/record'
import { checkKeepsSettings } from '../access/students'
import type { ServerContext } from '../db/context'
import { authors, type Call, done, type Endpoints, refuse, transactional } from '../http/endpoint'
import { idsOf } from '../http/values'
import { stepsFor } from '../lessons/runs'
import { checkPairExists, type Pair, permittedPair } from './pairs'

type StepCall = Call<Body<Lessonstep>, 'id0'>

/** Endpoints for the editor of learning steps. There is at most one record for each pair of user and lesson. */
export function lessonstepEndpoints(context: ServerContext): Endpoints {
  const { lessons, lessonsteps } = context.tables

  /** Returns the ID of a pair's record. A missing one is created as a draft, with the values that hold for the pair now. */
  function ensureRecord(pair: Pair): number {
    checkPairExists(context, pair)
    const settings = () => pick(stepsFor(context, pair.Userid, pair.Lessonid), stepSettings)
    return lessonsteps.ids(pair)[0] ?? lessonsteps.insert({ ...settings(), ...pair, Draft: 1 })
  }

  /** Returns the IDs of the given records that exist; refuses if the caller may not keep one of them. */
  function permittedRecords({ user }: StepCall, ids: unknown): number[] {
    const records = lessonsteps.where({ ID: idsOf(ids) })
    for (const record of records) checkKeepsSettings(context, user, record)
    return records.map(({ ID }) => ID)
  }

  /** A batch sends no `id`, and the same `id0` for every lesson, so its records are found by their pair. */
  function updateLessonstep(call: StepCall) {
    const id = call.body.id
      ? (permittedRecords(call, call.query.id0)[0] ?? refuse('找不到环节！'))
      : ensureRecord(permittedPair(context, call))
    const settings = lessonsteps.fields(call.body, stepSettings)
    for (const field of stepSettings) {
      const [value, { min, max }] = [settings[field], stepLimits(field)]
      if (value !== undefined && !(Number.isInteger(value) && value >= min && value <= max)) refuse('数值超出了范围！', field)
    }
    lessonsteps.update(id, { ...settings, Draft: 0 })
    // Another window may have switched off other steps meanwhile.
    const saved = lessonsteps.get(id)!
    if (!leavesSteps(lessons.get(saved.Lessonid)?.Type ?? 0, saved)) refuse('至少选择选择一个环节！', 'steps')
    return done()
  }

  function remove(ids: readonly number[]) {
    lessonsteps.remove(ids)
    return done('删除成功！')
  }

  return {
    'lessonstep/getlessonstep': {
      roles: authors,
      handler: (call: StepCall) => lessonsteps.where(permittedPair(context, call))[0] ?? 0,
    },
    'lessonstep/insertlessonstep': transactional(context, authors, (call: StepCall) =>
      done('', { id: ensureRecord(permittedPair(context, call)) }),
    ),
    'lessonstep/updatelessonstep': transactional(context, authors, updateLessonstep),
    'lessonstep/deletelessonstep': transactional(context, authors, (call: StepCall) =>
      remove(lessonsteps.ids(permittedPair(context, call))),
    ),
    'lessonstep/deletelessonsteps': transactional(context, authors, (call: StepCall) =>
      remove(permittedRecords(call, call.body)),
    ),
  }
}
