import { isDone } from '../../../records/record'
import { post, write } from './http'

/** Returns "OK" if the server is reachable. */
export const testnet = () => post<string>('testnet')
/** Returns whether the stored token is still valid. */
export const testtoken = async () => isDone(await write('testtoken'))
