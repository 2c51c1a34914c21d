const joinTwoDigits = (...parts: number[]) => parts.map((part) => String(Math.floor(part)).padStart(2, '0')).join(':')

/** Returns seconds as mm:ss. An audio element without a source reports no finite duration, which counts as 0. */
export const formatTime = (seconds: number) => (Number.isFinite(seconds) ? joinTwoDigits(seconds / 60, seconds % 60) : '00:00')

/** Returns seconds as hh:mm:ss. */
export const formatTimerTime = (seconds: number) => joinTwoDigits(seconds / 3600, (seconds % 3600) / 60, seconds % 60)
