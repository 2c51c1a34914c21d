import { watch } from 'vue'
import { testnet } from './api/connection'
import { getValueSysList } from './api/sys'
import { loadBackgrounds } from './backgrounds'
import { common } from './common'
import { report } from './report'
import { resume } from './session'

/** Accepted extensions, with the node of the system table that lists them. */
const extensions = { pictypes: 20, videotypes: 21, audiotypes: 22, packagetypes: 23, vttypes: 48 }

async function loadExtensions() {
  const rows = await getValueSysList(...Object.values(extensions))
  for (const [field, node] of Object.entries(extensions) as [keyof typeof extensions, number][]) {
    const listed = rows.filter((row) => row.Pid === node).map((row) => `.${row.Vstring.toLowerCase()}`)
    if (listed.length) common[field] = listed.join()
  }
}

async function reached(): Promise<boolean> {
  try {
    if ((await testnet()) !== 'OK') report.error('本软件需要连接互联网，发现网络故障，请排查！')
    return true
  } catch {
    return false // told by the client that asked
  }
}

/**
 * Everything the client reads from the server once it runs; what was kept on the device is in `common` already.
 * Answers whether the server can be reached: where it can't, lesson files still open.
 */
export async function start(): Promise<boolean> {
  if (!(await reached())) return false
  // Each tells of its own failure, and neither needs the other.
  await Promise.allSettled([loadExtensions(), resume()])
  watch(() => common.userID, loadBackgrounds, { immediate: true })
  return true
}
