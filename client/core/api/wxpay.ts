/*
 * Payment trades are listed by a filter that can include `adate`, and deleted singly by `{ id }`
 * or together by a bare array of IDs.
 */
import type { WxpayTrade } from '../../../records/pay'
import type { Body } from '../../../records/record'
import { type Filter, list, write } from './http'

export const getWxpayList = (filter: Body<WxpayTrade> & Filter<'adate'>) => list<WxpayTrade>('wxpay/getwxpays', filter)
export const deleteWxpay = (id: number) => write('wxpay/deletewxpay', { id })
export const deleteWxpays = (ids: number[]) => write('wxpay/deletewxpays', ids)
