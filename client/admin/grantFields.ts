/*
 * Describes the fields of a grant as data, in two lists, so that other fields can be placed
 * between the dates and the rest. The select fields name a node in `sys` instead of listing
 * options.
 */
import type { Authorize } from '../../records/authorize'
import { sysNodes } from '../../records/sys'
import type { Field } from '../kit/fields'

/** The fields of a grant before its dates, as columns, conditions or form rows. */
export const grantFields: Field<Authorize>[] = [
  { label: 'ID', field: 'ID', as: 'digits', width: 80 },
  { label: '创建用户ID', field: 'Cid', as: 'digits' },
  { label: '用户ID', field: 'Userid', as: 'digits' },
  { label: '数据表名', field: 'Tablename', width: 100, hint: '课程填 lesson，其他表不生效' },
  { label: '数据ID', field: 'Did', as: 'digits' },
  { label: '授权类型', field: 'Type', as: 'select', sys: sysNodes.rightTypes },
  { label: '授权规则', field: 'Rule', as: 'select', sys: sysNodes.rightRules },
]

/**
 * The hint stands at the last date but speaks for all three: they are in Beijing time.
 */
export const grantDates: Field<Authorize>[] = [
  { label: '创建日期', field: 'Cdate', as: 'datetime' },
  { label: '开始日期', field: 'Fdate', as: 'datetime' },
  { label: '结束日期', field: 'Tdate', as: 'datetime', hint: '均为北京时间；开始或结束日期不填即不限' },
]
