import type { Body, ServerReply } from '../../../records/record'
import type { LookupPurpose, User, user } from '../../../records/user'
import { postEncrypted } from './encrypt'
import { type Background, find, throwIfRefused, list, post, read, write } from './http'

// Callers pass passwords in plain text; `postEncrypted` encrypts them.

/** Returns the user with his `Token`. It is sent until it is answered, like a write. */
export const login = async (body: { username: string; password: string }) =>
  throwIfRefused(await postEncrypted<User>('user/login', body, true))
/** Ends the sign-in of this device. */
export const logout = () => post<ServerReply>('user/logout')
export const register = (body: Body<User> & { password: string; validcode?: string }) =>
  postEncrypted<ServerReply>('user/register', body, true)
export const updatePassword = (body: Body<User> & { id: number; password: string }) =>
  postEncrypted<ServerReply>('user/updatepassword', body, true)

/**
 * With `searchChildren` the conditions apply to students too, with `showTree` they are nested under their parents;
 * `seq` 1 reverses the order.
 */
export const getUserList = (filter: Body<typeof user>, searchChildren: boolean, showTree: boolean, seq?: 0 | 1) =>
  list<User>('user/getusers', filter, { searchChildren, showTree, seq })

export const getUser = (body: { id: number } | { username: string }, isparent?: LookupPurpose) =>
  find<User>('user/getuser', body, { isparent })

export const insertUser = (body: Body<User>) => write('user/insertuser', body)
export const updateUser = (body: Body<User>, id0: number) => write('user/updateuser', body, { id0 })
export const deleteUser = (id: number) => write('user/deleteuser', { id })
/** Closes an account, which `reregisterUser` opens again. */
export const unregisterUser = (id: number) => write('user/unregisteruser', { id })
export const reregisterUser = (id: number) => write('user/reregisteruser', { id })

/** Root folders of a user's lessons, and of his favourites. */
export const getUsertree = (id: number, config?: Background) => read<number>('user/getusertree', { id }, undefined, config)
export const getUsertree2 = (id: number) => read<number>('user/getusertree2', { id })
