/*
 * Describes the form fields of an account as data. The list for somebody else's account embeds the
 * common one, so a field added there appears in both.
 */
import { roles, type User } from '../../records/user'
import { isAdministrator } from '../core/common'
import type { Field } from '../kit/fields'

export const sexes = [
  { Title: '男', value: 1 },
  { Title: '女', value: 0 },
]

/** The fields that every form of an account has. */
export const accountFields: Field<User>[] = [
  { label: '姓名', field: 'Realname' },
  { label: '用户名', field: 'Username', placeholder: '登录时用，至少4位' },
  { label: '手机', field: 'Telephone' },
  { label: '性别', field: 'Sex', as: 'radio', options: sexes },
  { label: '生日', field: 'Birthday', as: 'date' },
  { label: '地址', field: 'Address' },
]

/** The fields of somebody else's account. */
export const managedAccountFields: Field<User>[] = [
  { label: 'ID', field: 'ID', as: 'digits', when: isAdministrator },
  {
    label: 'Pid',
    field: 'Pid',
    as: 'digits',
    // Only a student who already has an ID gets the warning; for a new account, whose ID is still
    // empty or 0, there is no hint.
    hint: ({ ID, Role }) => (ID && Role === roles.student ? '换了老师，学生就没有原来的老师给他的课程了。' : undefined),
    when: isAdministrator,
  },
  ...accountFields,
  { label: '顺序', field: 'Seq', as: 'digits' },
]
