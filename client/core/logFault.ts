import { isReported } from './api/http'
import { FileFailure } from './files/content'

/** Logs an error with its stack. What the server refused, and what the network or a file is to blame for, is no fault. */
export function logFault(error: unknown) {
  if (!isReported(error) && !(error instanceof FileFailure)) console.error(error)
}
