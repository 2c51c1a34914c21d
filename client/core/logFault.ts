import { isReported } from './api/http'
import { Explained } from './Explained'

/** Logs an error with its stack. What the server refused is no fault, nor is what an error explains to the user. */
export function logFault(error: unknown) {
  if (!isReported(error) && !(error instanceof Explained)) console.error(error)
}
