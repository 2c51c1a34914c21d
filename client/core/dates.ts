import dayjs from 'dayjs'

type Time = string | number | Date | null | undefined

const second = 'YYYY-MM-DD HH:mm:ss'

/** A moment in the device's own time, null for none. Ten digits are seconds, more of them milliseconds. */
export function parseTime(time: Time, pattern = second): string | null {
  if (!time) return null
  const digits = /^\d{10,}$/.test(String(time)) ? Number(time) : 0
  const moment = dayjs(digits ? digits * (digits < 1e10 ? 1000 : 1) : time)
  return moment.isValid() ? moment.format(pattern) : null
}

export const dateYMDHMSFormat = (time: Time) => parseTime(time) ?? ''
export const dateYMDFormat = (time: Time) => parseTime(time, 'YYYY-MM-DD') ?? ''

const hours8 = 8 * 3600_000

/** A moment as dialogs show it in their fields: Chinese time, wherever the device is. */
export function dateStrFormat(time: Time): string {
  const moment = dayjs(time || Number.NaN)
  return moment.isValid() ? new Date(moment.valueOf() + hours8).toISOString().slice(0, 19).replace('T', ' ') : ''
}

/** What a date field holds as requests carry it: the text of `dateStrFormat` is Chinese time, a date just picked is a moment. */
export function fromDateStr(field: Time): string | null {
  const moment = dayjs(
    typeof field === 'string' && /^\S+ [\d:]+$/.test(field) ? `${field.replace(' ', 'T')}+08:00` : field || Number.NaN,
  )
  return moment.isValid() ? moment.toISOString() : null
}
