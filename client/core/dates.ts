import dayjs from 'dayjs'

type Time = string | number | Date | null | undefined

const dateTimePattern = 'YYYY-MM-DD HH:mm:ss'

/**
 * Formats a time in the device's time zone, or returns null for none. A timestamp of ten digits is in seconds, a longer
 * one in milliseconds.
 */
export function parseTime(time: Time, pattern = dateTimePattern): string | null {
  if (!time) return null
  const digits = /^\d{10,}$/.test(String(time)) ? Number(time) : 0
  const moment = dayjs(digits ? digits * (digits < 1e10 ? 1000 : 1) : time)
  return moment.isValid() ? moment.format(pattern) : null
}

export const dateYMDHMSFormat = (time: Time) => parseTime(time) ?? ''
export const dateYMDFormat = (time: Time) => parseTime(time, 'YYYY-MM-DD') ?? ''

const chinaOffsetMs = 8 * 3600_000

/** Formats a time for the fields of dialogs: always in Chinese time (UTC+8). */
export function dateStrFormat(time: Time): string {
  const moment = dayjs(time || Number.NaN)
  return moment.isValid() ? new Date(moment.valueOf() + chinaOffsetMs).toISOString().slice(0, 19).replace('T', ' ') : ''
}

/** Converts the value of a date field to ISO text for a request. Text from `dateStrFormat` is read as Chinese time. */
export function fromDateStr(field: Time): string | null {
  const moment = dayjs(
    typeof field === 'string' && /^\S+ [\d:]+$/.test(field) ? `${field.replace(' ', 'T')}+08:00` : field || Number.NaN,
  )
  return moment.isValid() ? moment.toISOString() : null
}
