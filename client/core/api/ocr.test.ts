/*
 * Checks how `recogniseText` ends when no request gets through: the adapter of the shared `http`
 * instance fails each try, and `pending` and `report` show what the person would notice.
 */
import { AxiosError } from 'axios'
import { expect, test, vi } from 'vitest'
import { report } from '../report'

vi.mock('../common', () => ({ common: { serverPath: '/', token: 'secret', userID: 7 } }))
const { recogniseText } = await import('./ocr')
const { http, pending } = await import('./send')

test('writing that gets no reply frees the screen within a second, and nothing is shown', async () => {
  // The fake clock jumps to the next timer by itself, so the pauses between tries pass without
  // real waiting, yet count in `Date.now()`.
  vi.useFakeTimers().setTimerTickMode('nextTimerAsync')
  vi.stubGlobal('navigator', { userAgent: 'Chrome' })
  const showError = vi.spyOn(report, 'error')
  // `ERR_NETWORK` is the code that `untilAnswered` takes as cut off, which brings
  // `triesWhenCutOff` into play.
  http.defaults.adapter = () => Promise.reject(new AxiosError('Network Error', AxiosError.ERR_NETWORK))
  const start = Date.now()
  const recognised = recogniseText('data:image/png;base64,AAAA', '天')
  expect(pending.requests).toBe(1)
  expect(await recognised).toBeUndefined()
  // The pauses start with 200, 300 and 500 ms. Two add up to 500, a third would reach 1000 and
  // fail here.
  expect(Date.now() - start).toBeLessThan(1000)
  expect(pending).toMatchObject({ requests: 0, isCutOff: false })
  expect(showError).not.toHaveBeenCalled()
})
