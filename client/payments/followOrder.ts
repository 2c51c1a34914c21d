import { onUnmounted } from 'vue'
import { useRouter } from 'vue-router'
import { orderStates } from '../../records/pay'
import { getPaystatus } from '../core/api/pay'
import { goBack } from '../core/goBack'
import { notifyError, notifySuccess } from '../kit/messages'

const statusIntervalMs = 5000

/**
 * Follows an order while its page is open. Once the payment has ended, the page leads back to where the order was placed, and
 * the buyer hears how it ended. Returns the function that leaves the page before.
 */
export function followOrder(out_trade_no: string, returnurl: string) {
  const router = useRouter()
  const leave = () => goBack(router, returnurl.startsWith('/') ? returnurl : '/')
  let isOpen = true
  let timer: ReturnType<typeof setTimeout> | undefined
  let status: number = orderStates.waiting

  async function checkStatus() {
    status = await getPaystatus(out_trade_no)
    if (!isOpen) return
    if (status === orderStates.waiting) timer = setTimeout(checkStatus, statusIntervalMs)
    else await leave()
  }
  void checkStatus()

  // A message that is shown earlier goes with the page.
  onUnmounted(() => {
    isOpen = false
    clearTimeout(timer)
    if (status === orderStates.paid) notifySuccess('支付成功！')
    else if (status !== orderStates.waiting) notifyError('支付失败！')
  })
  return leave
}
