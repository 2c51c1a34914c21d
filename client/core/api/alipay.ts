/*
 * Lists payment records that match a filter, and deletes them one by one or by a list of ids.
 */
import type { AlipayTrade } from '../../../records/pay'
import type { Body } from '../../../records/record'
import { type Filter, list, write } from './http'

export const getAlipayList = (filter: Body<AlipayTrade> & Filter<'adate'>) => list<AlipayTrade>('alipay/getalipays', filter)
export const deleteAlipay = (id: number) => write('alipay/deletealipay', { id })
export const deleteAlipays = (ids: number[]) => write('alipay/deletealipays', ids)
