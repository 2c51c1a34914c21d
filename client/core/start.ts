import { watch } from 'vue'
import { testnet } from './api/connection'
import { assumeUnreachable } from './api/send'
import { getValueSysList } from './api/sys'
import { loadBackgrounds } from './backgrounds'
import { common } from './common'
import { report } from './report'
import { resumeSession } from './session'

/** Accepted extensions, with the node of the system table that lists them. */
const extensions = { pictypes: 20, videotypes: 21, audiotypes: 22, packagetypes: 23, vttypes: 48 }

export async function loadExtensions() {
  const rows = await getValueSysList(...Object.values(extensions))
  for (const [field, node] of Object.entries(extensions) as [keyof typeof extensions, number][]) {
    const listed = rows.filter((row) => row.Pid === node).map((row) => `.${row.Vstring.toLowerCase()}`)
    if (listed.length) common[field] = listed.join()
  }
}

async function isServerReachable(): Promise<boolean> {
  try {
    if ((await testnet()) !== 'OK') report.error('本软件需要连接互联网，发现网络故障，请排查！')
    return true
  } catch {
    assumeUnreachable()
    return false // The HTTP client has shown the error.
  }
}

/**
 * Loads what the client needs from the server at start. Returns whether the server is reachable; lesson files open without
 * it.
 */
export async function start(): Promise<boolean> {
  if (!(await isServerReachable())) return false
  // Each request reports its own failure, and neither depends on the other.
  await Promise.allSettled([loadExtensions(), resumeSession()])
  watch(() => common.userID, loadBackgrounds, { immediate: true })
  return true
}
