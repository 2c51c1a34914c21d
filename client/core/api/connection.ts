import { isDone } from '../../../records/record'
import { post, write } from './http'

/** Answers "OK" where the server itself is reached. */
export const testnet = () => post<string>('testnet')
/** Whether the stored sign-in still holds. */
export const testtoken = async () => isDone(await write('testtoken'))
