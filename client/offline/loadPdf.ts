import { refuse } from './store'

/** Loads the PDF reader. It is large, and without a service worker it can only come from the server. */
export const loadPdf = () => import('./pdf').catch(() => refuse('现在不能打开PDF文件，请连接服务器后刷新页面！'))
