/*
 * Mounts a list screen over 10,000 rows made in memory, so that loading them needs no request.
 */
import '../../client/look.css'
import '../../client/elementPlus.css'
import { createApp, h } from 'vue'
import { type Log, log } from '../../records/log'
import ListScreen from '../../client/kit/ListScreen.vue'
import { useList } from '../../client/kit/list'

const names = ['王老师', '小明', '李雷', '韩梅梅', '张伟']
/**
 * The numbers are scattered but don't repeat, as 7919 and 10,007 share no factor: row 1 is 小明7919,
 * row 2 李雷5831.
 */
const rows = Array.from({ length: 10_000 }, (_, i): Log => ({
  ...log,
  ID: i + 1,
  Realname: `${names[i % 5]}${(i * 7919) % 10_007}`,
}))

createApp({
  setup() {
    const list = useList<Log, object>({ filter: {}, load: async () => rows })
    void list.load()
    const columns = [
      { label: 'ID', field: 'ID' },
      { label: '姓名', field: 'Realname' },
    ]
    return () => h(ListScreen as never, { title: '课程记录', list, columns, sizes: [10, 10_000] })
  },
}).mount(document.body)
