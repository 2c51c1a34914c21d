import { proxyRefs, shallowRef } from 'vue'
import type { Dept } from '../../records/dept'
import { type Quotas, quotas } from '../../records/user'
import { quotaFields } from '../accounts/quotaFields'
import { getMasterDept } from '../core/api/dept'
import type { Field } from '../kit/fields'

/** The amounts to move, and the ID of the department that they come from. */
export type Transfer = Quotas & { fromDept: number | null }

export const noTransfer = { ...Object.fromEntries(quotas.map((quota) => [quota, 0])), fromDept: null } as Transfer

/** The departments whose stock may be drawn on, with the form fields that choose one and the amounts. */
export function useQuotaSources() {
  const depts = shallowRef<Dept[]>([])
  const find = (id: number | null) => depts.value.find(({ ID }) => ID === id)
  return proxyRefs({
    find,
    async load(deptid: number) {
      depts.value = await getMasterDept(deptid)
    },
    sourceField: (): Field<Transfer> => ({
      label: '资源来源',
      field: 'fromDept',
      as: 'select',
      clearable: true,
      placeholder: '选择资源来源',
      options: depts.value.map(({ ID, Title, Path = Title }) => ({ Title: Path, value: ID })),
    }),
    sliders: ({ fromDept }: Transfer) => quotaFields<Transfer>((quota) => find(fromDept)?.[quota] ?? 0),
  })
}
