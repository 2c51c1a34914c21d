import type { Option } from '../kit/fields'

/** The values of `Valid`, in accounts and in the system table. */
export const validities = [
  { Title: '有效', value: 1 },
  { Title: '无效', value: 0 },
]

/** Returns the title of a stored value, or "未知" if no option has that value. */
export const titleIn = (options: Option[], stored: number) => options.find(({ value }) => value === stored)?.Title ?? '未知'
