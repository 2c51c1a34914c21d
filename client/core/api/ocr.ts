import type { ServerReply } from '../../../records/record'
import { post } from './http'

/** The lines recognised, or why there are none. */
type OcrReply = Omit<ServerReply, 'msg'> & { msg: string | { words_result: { words: string }[] } }

/** `picture`: a PNG file as percent-encoded base64 text. */
export const getOcrtxt = (picture: string) => post<OcrReply>('ocr/gettxt', picture)
