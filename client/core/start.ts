import { http, list } from './api/http'
import { loadBackgrounds } from './backgrounds'
import { common } from './common'
import { report } from './report'
import { loadUser } from './session'

/** Accepted extensions, with the node of the system table that lists them. */
const extensions = { pictypes: 20, videotypes: 21, audiotypes: 22, packagetypes: 23, vttypes: 48 }

async function loadExtensions() {
  const ids = Object.values(extensions).join()
  const rows = await list<{ Pid: number; Vstring: string }>('sys/getvaluesyss', { ids, dir: 0 })
  for (const [field, node] of Object.entries(extensions) as [keyof typeof extensions, number][]) {
    const listed = rows.filter((row) => row.Pid === node).map((row) => `.${row.Vstring.toLowerCase()}`)
    if (listed.length) common[field] = listed.join()
  }
}

async function connected(): Promise<boolean> {
  try {
    const { data } = await http.post('testnet')
    if (data !== 'OK') report.error('本软件需要连接互联网，发现网络故障，请排查！')
    return true
  } catch {
    return false // reported by the client that asked
  }
}

/**
 * Everything the client reads from the server once it runs; what was kept on the device is in `common` already.
 * Answers whether the server can be reached: where it can't, lesson files still open.
 */
export async function start(): Promise<boolean> {
  if (!(await connected())) return false
  // Each of them tells of its own failure, and none needs another.
  await Promise.allSettled([loadExtensions(), loadUser(), loadBackgrounds()])
  return true
}
