import type { Dept, Deptmaster } from '../../../records/dept'
import type { Body, ServerReply } from '../../../records/record'
import type { User } from '../../../records/user'
import { find, list, post, write } from './http'

/** Departments under `id`, 0 for all, as a tree. */
export const getDeptList = (id: number) => list<Dept>('dept/getdepts', { id })
/** Finds a department by its public code. */
export const getDept = (code: string) => find<Dept>('dept/getdept', { code })
export const insertDept = (body: Body<Dept>) => write('dept/insertdept', body)
/** `fromdeptid`: the department that the quotas come from. */
export const updateDept = (body: Body<Dept>, id0: number, fromdeptid?: number) =>
  write('dept/updatedept', body, { id0, fromdeptid })
export const deleteDept = (id: number) => write('dept/deletedept', { id })

export const getMasterList = (deptid: number) => list<Deptmaster>('dept/getmasters', undefined, { deptid })
/** `masterids`, `formerids`: comma lists of users, as edited and as loaded. `usernames`: the login names of those who are added. */
export const updateDeptmaster = (body: { id: number; masterids: string; formerids: string; usernames: string[] }) =>
  write('dept/updatedeptmaster', body)
/** Departments that may give quotas to this one. */
export const getMasterDept = (deptid: number) => list<Dept>('dept/getmasterdept', undefined, { deptid })
/** `msg` is the number of members. */
export const getDeptmember = (deptid: number) => post<ServerReply>('dept/getdeptmember', undefined, { deptid })
/** Moves quotas from a department to the user `id`. */
export const addUserResource = (
  body: Pick<Body<User>, 'aipic' | 'aitoken' | 'yyhc' | 'yysb' | 'ocr'> & { id: number },
  fromdeptid: number,
) => write('dept/adduserresource', body, { fromdeptid })
