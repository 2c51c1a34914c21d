import { pictureFolders } from '../../records/folders'
import { fieldsOf, type ServerReply } from '../../records/record'
import { sysNodes } from '../../records/sys'
import { chiefAdminID, type User, user as blank } from '../../records/user'
import type { ServerContext } from '../db/context'
import { signOutAll } from '../http/credentials'
import { administrators, authors, type Call, done, type Endpoints, members, nest, refuse } from '../http/endpoint'
import { orderFilm } from '../films/order'
import { foldersUnder, rootOf } from '../access/folders'
import { removeAudios, removePictures } from '../media/records'
import { actsFor } from '../access/users'
import { setQuotas } from './quotas'
import { addPictureSlots } from '../media/slots'
import type { Account } from '../db/tables'

/** What an account's form says. All else is decided by the caller's rights or by the server. */
const formFields = ['Username', 'Realname', 'Telephone', 'Sex', 'Birthday', 'Address', 'Seq'] as const

const checks: [field: 'Realname' | 'Username' | 'Telephone', holds: RegExp, message: string][] = [
  ['Realname', /./, '请填写姓名！'],
  ['Username', /./, '请填写用户名！'],
  ['Username', /.{4}/, '用户名不能少于4位！'],
  ['Telephone', /^(1[3-9]\d{9})?$/, '请输入有效的电话号码！'],
]

/** The form in a request; of an account's update only the fields that it names. */
function readForm({ tables: { users } }: ServerContext, body: object, id = 0): Partial<Account> {
  const form = users.fields(id ? body : { ...blank, ...body }, formFields)
  if (form.Username !== undefined) form.Username = form.Username.trim()
  for (const [field, holds, message] of checks) if (!holds.test(form[field] ?? '13800000000')) refuse(message)
  if (form.Username && users.where({ Username: form.Username }).some((other) => other.ID !== id)) refuse('用户名已存在！')
  return form
}

/** Makes an account with its avatar and the picture that drawn pictures follow. */
export function newAccount(context: ServerContext, body: object, given: Partial<Account>): ServerReply {
  const { store, tables } = context
  return store.transaction(() => {
    const form = readForm(context, body)
    const cdate = new Date().toISOString()
    const id = tables.users.insert({ ...form, ...given, cdate })
    const picture = () => tables.pictures.insert({ tid: pictureFolders.perptpictreeID, cid: id, title: form.Realname, cdate })
    tables.users.update(id, { picid: picture(), aipicid: picture() })
    return done('', { id })
  })
}

/** An account without what only the server knows. */
const open = (account: Account): User =>
  Object.assign({} as User, Object.fromEntries(fieldsOf(blank).map((field) => [field, account[field]])))

/** Accounts as replies show them. */
export function usersForReply(context: ServerContext, accounts: Account[]): User[] {
  const shown = accounts.map(open)
  const followed = shown.map(({ Aipicid }) => ({ Picid: Aipicid, Picfilename: '' }))
  addPictureSlots(context, followed, [''])
  shown.forEach((user, i) => (user.Aipicfilename = followed[i]!.Picfilename))
  return addPictureSlots(context, shown, [''])
}

/** The rows of the system table that give an account the question board to look after. */
const looksAfterBoard = `Pid = ${sysNodes.boardAdministrators} AND Vinteger = ?`

export function userEndpoints(context: ServerContext): Endpoints {
  const { store, tables } = context
  const { users } = tables

  function getUsers({ user, body: { id, pid, username, realname, telephone }, query }: Call) {
    let found = users.search({ id, pid, username, realname, telephone })
    // Left out of the search, students come along with their parents.
    if (query.searchChildren === 'false') {
      const parents = found.filter((account) => !account.Pid)
      found = [...parents, ...users.where({ Pid: parents.map((parent) => parent.ID) })]
    }
    const visible = found.filter((account) => user.Role === 1 || account.ID === user.ID || account.Pid === user.ID)
    const shown = usersForReply(context, visible)
    if (query.seq === '1') shown.reverse()
    return query.showTree === 'true' ? nest(shown) : shown
  }

  /** Whoever knows a login name learns whose it is; all else of an account is for those who may act for it. */
  function getUser({ user, body }: Call) {
    const [account] = users.where(body.username ? { Username: String(body.username).trim() } : { ID: Number(body.id) })
    if (!account) return ''
    if (actsFor(context, user, account.ID)) return usersForReply(context, [account])[0]
    return body.username ? { ID: account.ID, Username: account.Username, Realname: account.Realname } : ''
  }

  /** A parent must be an account of its own: the tree has two levels. */
  function checkParent(Pid: number) {
    if (Pid && users.get(Pid)?.Pid !== 0) refuse('找不到家长！')
  }

  function insertUser({ user, body }: Call) {
    const [ID, Pid] = user.Role === 1 ? [Number(body.id) || 0, Number(body.pid) || 0] : [0, user.ID]
    return store.transaction(() => {
      if (ID && users.get(ID)) refuse('ID已存在！')
      checkParent(Pid)
      return newAccount(context, body, { ID, Pid, Cid: user.ID, Role: Pid ? 3 : 2 })
    })
  }

  /** Makes an account somebody's student, or independent again. */
  function move(account: Account, Pid: number) {
    if (Pid === account.Pid) return
    checkParent(Pid)
    if (account.Role === 1 || (Pid && users.where({ Pid: account.ID }).length)) refuse('这个用户不能成为学生！')
    users.update(account.ID, { Pid, Role: Pid ? 3 : 2 })
  }

  function updateUser({ user, body, query }: Call) {
    const id = Number(query.id0 ?? body.id)
    return store.transaction(() => {
      const account = users.get(id)
      if (!account || !actsFor(context, user, id)) refuse('没有权限！')
      users.update(id, readForm(context, body, id))
      setQuotas(context, user, account, body)
      if (body.lids !== undefined) orderFilm(context, user, body.lids)
      if (user.Role === 1) {
        if (body.pid !== undefined) move(account, Number(body.pid))
        const wanted = Number(body.id) || id
        if (id === chiefAdminID && wanted !== id) refuse('没有权限！')
        if (!users.renumber(id, wanted, ['Cid', 'Userid', 'Ownerid', 'Kidid', 'user.Pid'])) refuse('ID已存在！')
        store.db.prepare(`UPDATE sys SET Vinteger = ? WHERE ${looksAfterBoard}`).run(wanted, id)
      }
      return done()
    })
  }

  /** Deletes what an account was given and what is its alone. */
  function clear({ ID, Usertree, Usertree2, Picid, Aipicid }: Account) {
    signOutAll(context, ID)
    for (const table of ['selectlesson', 'lessonstep', 'selectcartoon', 'result', 'film', 'deptmaster', 'share', 'audioset'])
      store.db.prepare(`DELETE FROM "${table}" WHERE Userid = ?`).run(ID)
    store.db.prepare('DELETE FROM template WHERE Cid = ?').run(ID)
    store.db.prepare(`DELETE FROM sys WHERE ${looksAfterBoard}`).run(ID)
    for (const root of [Usertree, Usertree2]) if (root) tables.syss.remove(foldersUnder(context, root))
    removePictures(context, [...tables.pictures.ids({ Userid: ID }), Picid, Aipicid])
    removeAudios(context, tables.audios.ids({ Userid: ID }))
  }

  function deleteUser({ user, body }: Call) {
    const id = Number(body.id)
    return store.transaction(() => {
      const account = users.get(id)
      if (!account || id === user.ID || id === chiefAdminID || !actsFor(context, user, id)) refuse('没有权限！')
      if (users.where({ Pid: id }).length) refuse('请先删除这个用户的学生！')
      if (tables.lessons.where({ Cid: id }).length) refuse('请先删除这个用户的课程！')
      clear(account)
      users.remove([id])
      return done()
    })
  }

  /** A closed account keeps everything but can't sign in until it is opened again. */
  function setValid(id: number, valid: number) {
    if (id === chiefAdminID || !users.update(id, { valid })) refuse('没有权限！')
    if (!valid) signOutAll(context, id)
    return done()
  }

  const getTree =
    (tree: 'Usertree' | 'Usertree2') =>
    ({ user, body }: Call) =>
      actsFor(context, user, Number(body.id)) ? rootOf(context, Number(body.id), tree) : refuse('没有权限！')

  return {
    'user/getusers': { roles: members, handler: getUsers },
    'user/getuser': { roles: members, handler: getUser },
    'user/insertuser': { roles: authors, handler: insertUser },
    'user/updateuser': { roles: members, handler: updateUser },
    'user/deleteuser': { roles: authors, handler: deleteUser },
    'user/unregisteruser': { roles: administrators, handler: ({ body }) => setValid(Number(body.id), 0) },
    'user/reregisteruser': { roles: administrators, handler: ({ body }) => setValid(Number(body.id), 1) },
    'user/getusertree': { roles: members, handler: getTree('Usertree') },
    'user/getusertree2': { roles: members, handler: getTree('Usertree2') },
  }
}
