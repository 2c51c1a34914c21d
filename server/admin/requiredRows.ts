// The rows of the system table that the code depends on, and the changes that are therefore refused.
import { rightRules, rightTypes } from '../../records/authorize'
import { favouriteRoot, lessonRoot } from '../../records/folders'
import { pageTypes } from '../../records/item'
import { feeKinds, lessonTypes } from '../../records/lesson'
import { shareStatuses } from '../../records/share'
import { voiceFamilies } from '../../records/speech'
import { secretNodes, type Sys, sysNodes } from '../../records/sys'
import type { ServerContext } from '../db/context'
import { refuse } from '../http/endpoint'

const fixedDirectories = [lessonRoot, favouriteRoot, ...Object.values(sysNodes), ...Object.values(voiceFamilies)]

/** The field by which the code finds a value of a directory, and what it looks for. */
type Lookup = [field: 'Vinteger' | 'Vstring' | 'Title', wanted: unknown[]]

const numbers = (kinds: object): Lookup => ['Vinteger', Object.values(kinds)]
const serviceSettings = (...more: string[]): Lookup => ['Title', ['apiKey', 'secretKey', 'tokenurl', 'token', ...more]]

const lookups: Record<number, Lookup> = {
  [sysNodes.pageTypes]: numbers(pageTypes),
  [sysNodes.feeKinds]: numbers(feeKinds),
  [sysNodes.lessonTypes]: numbers(lessonTypes),
  [sysNodes.rightTypes]: numbers(rightTypes),
  [sysNodes.rightRules]: numbers(rightRules),
  [sysNodes.shareStatuses]: numbers(shareStatuses),
  [sysNodes.prices]: ['Vstring', ['lesson', 'cartoon', 'timbre', 'timbreyear']],
  [sysNodes.speechKeys]: serviceSettings('url', 'speechModel', 'transcriptionModel'),
  [sysNodes.readingKeys]: serviceSettings(),
  [sysNodes.drawingKeys]: serviceSettings('url', 'generationModel', 'editModel'),
}

/** Returns the field by which the code finds a row, or undefined if it doesn't need the row. Of equal values it needs the first. */
function lookupField({ tables }: ServerContext, row: Sys) {
  if (row.Dir) return fixedDirectories.includes(row.ID) ? 'ID' : undefined
  const [field, wanted] = lookups[row.Pid] ?? []
  if (!field || !wanted?.includes(row[field])) return undefined
  return tables.syss.ids({ Pid: row.Pid, Dir: 0, [field]: row[field] })[0] === row.ID ? field : undefined
}

const refuseFor = ({ Title, Dir }: Sys, action: string, field?: keyof Sys) =>
  refuse(`“${Title}”是系统运行需要的${Dir ? '目录' : '数据'}，不能${action}！`, field)

export function checkRemovable(context: ServerContext, row: Sys) {
  if (lookupField(context, row)) refuseFor(row, '删除')
}

const actions = { ID: '更改ID', Pid: '移动', Valid: '设为无效', Vinteger: '更改数值', Vstring: '更改字符' }

/** Refuses changes that would hide a required row from the code, or show a key to everybody. Titles may always change. */
export function checkChangeable(context: ServerContext, row: Sys, form: Partial<Sys>) {
  const changes = (field: keyof Sys) => field in form && form[field] !== row[field]
  if (changes('Dir')) refuse('目录和数据不能互相转换！', 'Dir')
  if (!row.Dir && changes('Pid') && secretNodes.includes(row.Pid) && !secretNodes.includes(form.Pid!))
    refuse('密钥不能移到公开的目录！', 'Pid')

  const field = lookupField(context, row)
  if (!field) return
  const locked = row.Dir ? (['ID'] as const) : (['ID', 'Pid', 'Valid', field] as const)
  for (const name of locked) if (name !== 'Title' && changes(name)) refuseFor(row, actions[name], name)
}
