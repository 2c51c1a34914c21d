import { pictureSlot } from './slots'

/** What somebody may do, by the `Role` of his account. Authors are teachers and parents. */
export const roles = { guest: 0, administrator: 1, author: 2, student: 3 } as const
export type RoleKind = (typeof roles)[keyof typeof roles]

/** Roles that are often admitted together. */
export const administrators: readonly RoleKind[] = [roles.administrator]
export const authors: readonly RoleKind[] = [...administrators, roles.author]
export const members: readonly RoleKind[] = [...authors, roles.student]
export const everyone: readonly RoleKind[] = [roles.guest, ...members]

/** An account. One with a `Pid` is the student of the account of that ID. */
export const user = {
  ID: 0,
  Pid: 0,
  Cid: 0,
  /** see `roles` */
  Role: roles.author as number,
  Username: '',
  Realname: '',
  Telephone: '',
  /** 1 male, 0 female */
  Sex: 1,
  /** the day, as YYYY-MM-DD */
  Birthday: null as string | null,
  Address: '',
  Seq: 0,
  Cdate: null as string | null,
  /** 0 closed by its owner */
  Valid: 1,
  /** time of the last sign-in */
  Olright: null as string | null,
  /** remaining quotas: generated pictures, generated text, speech synthesis, speech recognition, text recognition */
  Aipic: 0,
  Aitoken: 0,
  Yyhc: 0,
  Yysb: 0,
  Ocr: 0,
  /** avatar, and the reference picture for generated pictures */
  Picid: 0,
  Aipicid: 0,
}

/** What a user is looked up for by his login name: the values of `isparent`. */
export const lookupPurposes = { folderOwner: 0, receiver: 1, master: 2, member: 3, rightsHolder: 4 } as const
export type LookupPurpose = (typeof lookupPurposes)[keyof typeof lookupPurposes]

/** The quotas of a user, and the stock of a department. */
export const quotas = ['Aipic', 'Aitoken', 'Yyhc', 'Yysb', 'Ocr'] as const
export type Quota = (typeof quotas)[number]
export type Quotas = Record<Quota, number>

/** The account made at the first start: it alone sets the quotas of authors and parents. */
export const chiefAdminID = 1

/** The fields that replies add. They never include the password. */
export const userReplyFields = {
  ...pictureSlot(''),
  Aipicfilename: '',
  /** 1: he can't sign in before somebody sets a password */
  Lackspassword: 0,
}

export type User = typeof user &
  typeof userReplyFields & { /** in the reply to a sign-in only */ Token?: string; children?: User[] }

/** Returns a login name without invisible characters, so that names which look the same are the same. */
export const plainName = (name: string) =>
  name
    .normalize('NFC')
    .replace(/[\p{Cc}\p{Cf}\p{Default_Ignorable_Code_Point}\u2800]/gu, '')
    .replace(/\s+/g, ' ')
    .trim()

const validations: [field: 'Realname' | 'Username' | 'Telephone', pattern: RegExp, message: string][] = [
  ['Realname', /./, '请填写姓名！'],
  ['Username', /./, '请填写用户名！'],
  ['Username', /.{4}/, '用户名不能少于4位！'],
  ['Telephone', /^(1[3-9]\d{9})?$/, '请输入有效的电话号码！'],
]

/** Returns the first invalid field of an account's form with its message, if there is one. Missing fields are not checked. */
export function invalidAccountField(form: Partial<typeof user>) {
  const failed = validations.find(([field, pattern]) => form[field] !== undefined && !pattern.test(form[field]))
  return failed && ([failed[0], failed[2]] as const)
}

/** The refusal of a sign-in that has ended, as after a new password. */
export const signInExpired = '原登录已失效，请重新登录！'

/** Nobody closes the account that he is signed in with. */
export const ownAccount = '这是您自己的账号，不能注销！'

/** What whoever sets the password of a closed account should know. */
export const closedAccount = '这个账号已注销。管理员在“用户管理”里点“恢复”后，才能登录。'

export const minPasswordLength = 4
export const passwordTooShort = `密码不能少于${minPasswordLength}位！`
