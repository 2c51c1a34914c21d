import { type Share, shareKinds, shareStatuses } from '../../records/share'

/** The screens that open the share dialog: my classes, a department's members, and the list of all requests. */
export type ShareHost = 'sharefolder' | 'deptmgmt1' | 'sharemgmt'

/** How a form row is shown: as a text field, as a picker, or read-only. `false` hides it. */
type Row = 'typed' | 'chosen' | 'fixed' | false

/** Returns the rows and buttons that the share dialog offers to the user `me`. A request with the ID 0 is being created. */
export function shareLayout(host: ShareHost, me: number, { ID, Askwhat, Status, Userid, Cid }: Share) {
  const [joins, asks, gives] = [Askwhat === shareKinds.join, Askwhat === shareKinds.receive, Askwhat === shareKinds.give]
  const [isNew, pending, agreed] = [!ID, Status === shareStatuses.pending, Status === shareStatuses.agreed]
  const [owns, receives] = [Cid === me, Userid === me]
  const chosenIfNew: Row = isNew ? 'chosen' : 'fixed'
  const folder: Row = owns ? 'chosen' : 'fixed'

  type Rules = Record<'user' | 'owner' | 'dept' | 'code' | 'folder', Row> & { madeIt: boolean; decides: boolean }
  const rulesByHost: Record<ShareHost, Rules> = {
    sharefolder: {
      user: !joins && owns && chosenIfNew,
      owner: !joins && receives && chosenIfNew,
      dept: joins && chosenIfNew,
      code: joins && pending && 'typed',
      folder: (gives || (asks && !isNew)) && folder,
      madeIt: asks ? receives : owns,
      // An applicant to a class has to wait for the decision of its masters.
      decides: asks ? owns : receives && !owns,
    },
    deptmgmt1: { user: chosenIfNew, owner: false, dept: 'fixed', code: false, folder: false, madeIt: !Cid, decides: !!Cid },
    sharemgmt: {
      user: !joins && (gives ? chosenIfNew : 'fixed'),
      owner: !joins && (asks ? chosenIfNew : 'fixed'),
      dept: joins && 'fixed',
      code: false,
      // Who gives a folder names it at once. Who is asked for one names it when he agrees, or an administrator for him.
      folder: !joins && (gives === isNew ? 'chosen' : 'fixed'),
      madeIt: false,
      decides: true,
    },
  }
  const { madeIt, decides, ...rows } = rulesByHost[host]
  const title: Row = isNew || (pending && madeIt) ? 'typed' : 'fixed'
  const kind: Row = isNew && host === 'sharefolder' ? 'typed' : 'fixed'
  return {
    rows: { title, kind, ...rows },
    agree: !isNew && decides && !agreed,
    refuse: !isNew && decides && Status !== shareStatuses.refused,
    /** A member's results and quotas are offered. */
    member: !isNew && agreed && host === 'deptmgmt1',
  }
}
export type ShareRow = keyof ReturnType<typeof shareLayout>['rows']

/** Returns the first field that a request lacks, with its message. */
export function missingInShare({ Title, Askwhat, Status, Userid, Cid, Treeid, Deptid }: Share) {
  const gives = Askwhat === shareKinds.give && Status !== shareStatuses.refused
  const checks: [missing: boolean, field: keyof Share, message: string][] = [
    [!Title, 'Title', '请输入标题！'],
    [Askwhat === shareKinds.receive && !Cid, 'Cid', '请选择共享用户！'],
    [gives && !Userid, 'Userid', '请选择分享用户！'],
    [gives && !Treeid, 'Treeid', '请选择分享目录！'],
    [Askwhat === shareKinds.join && !Deptid, 'Deptcode', '请选择机构！'],
    [!Userid, 'Userid', '请选择用户！'],
  ]
  const failed = checks.find(([missing]) => missing)
  return failed && ([failed[1], failed[2]] as const)
}
