/*
 * Checks which rows and buttons `shareLayout` gives one user, depending on the screen and the
 * request's fields. Each case in the table is flattened to a line of names and compared as a
 * whole, so an extra, missing or reordered name fails it too.
 */
import { expect, test } from 'vitest'
import { type Share, share, shareKinds, shareReplyFields, shareStatuses } from '../../records/share'
import { type ShareHost, shareLayout } from './shareLayout'

/**
 * They must differ, since the layout compares `Userid` and `Cid` with `me`.
 */
const [me, other] = [5, 6]
const { receive, give } = shareKinds
const { agreed, refused } = shareStatuses

/** Lists what is offered: a row that can be changed by its name, a read-only one in brackets, then the buttons. */
function offered(host: ShareHost, fields: Partial<Share>) {
  // Later spreads win, so a case names only the fields that matter to it.
  const { rows, ...buttons } = shareLayout(host, me, { ...share, ...shareReplyFields, ...fields })
  // Hidden rows and withheld buttons are `false` and drop out here.
  const shown = Object.entries({ ...rows, ...buttons }).filter(([, state]) => state)
  // 'typed' and 'chosen' both give the bare name, so no case tells them apart.
  return shown.map(([name, state]) => (state === 'fixed' ? `(${name})` : name)).join(' ')
}

// In 'a gift', `Userid` is 5 and `Cid` is 6, so the user receives and decides; as the status is
// agreed already, `agree` drops out and `refuse` stays.
test.for<[string, ShareHost, Partial<Share>, string]>([
  ['applying', 'sharefolder', { Userid: me, Cid: me }, 'title kind dept code'],
  ['my application', 'sharefolder', { ID: 1, Userid: me, Cid: me }, 'title (kind) (dept) code'],
  ['an invitation to me', 'sharefolder', { ID: 1, Userid: me }, '(title) (kind) (dept) code agree refuse'],
  ['asking', 'sharefolder', { Askwhat: receive, Userid: me }, 'title kind owner'],
  ['what I asked for', 'sharefolder', { ID: 1, Askwhat: receive, Userid: me, Cid: other }, 'title (kind) (owner) (folder)'],
  [
    'being asked',
    'sharefolder',
    { ID: 1, Askwhat: receive, Userid: other, Cid: me },
    '(title) (kind) (user) folder agree refuse',
  ],
  ['giving', 'sharefolder', { Askwhat: give, Cid: me }, 'title kind user folder'],
  [
    'a gift',
    'sharefolder',
    { ID: 1, Askwhat: give, Userid: me, Cid: other, Status: agreed },
    '(title) (kind) (owner) (folder) refuse',
  ],
  ['inviting', 'deptmgmt1', {}, 'title (kind) user (dept)'],
  ['an invitation', 'deptmgmt1', { ID: 1, Userid: other }, 'title (kind) (user) (dept)'],
  ['a member', 'deptmgmt1', { ID: 1, Userid: other, Cid: other, Status: agreed }, '(title) (kind) (user) (dept) refuse member'],
  ['giving from the list', 'sharemgmt', { Askwhat: give, Cid: me, Status: agreed }, 'title (kind) user (owner) folder'],
  [
    'a request for the folder of somebody else',
    'sharemgmt',
    { ID: 1, Askwhat: receive, Userid: other, Cid: 7 },
    '(title) (kind) (user) (owner) folder agree refuse',
  ],
  ['a refused row', 'sharemgmt', { ID: 1, Userid: other, Status: refused }, '(title) (kind) (dept) agree'],
])('%s', ([, host, fields, expected]) => expect(offered(host, fields)).toBe(expected))
