// Installs what the project needs, unless it is there already. Runs before anything is installed: plain Node only.
import { execSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'

const installed = 'node_modules/.package-lock.json'
const packages = (file) => JSON.parse(readFileSync(file, 'utf8')).packages

/** Builds for other systems are listed but never installed. */
function complete() {
  if (!existsSync(installed)) return false
  const present = packages(installed)
  return Object.entries(packages('package-lock.json')).every(
    ([path, { version, optional }]) => !path || present[path]?.version === version || (optional && !present[path]),
  )
}

// Speech recognition runs without the GPU files that its runtime would download.
const env = { ...process.env, ONNXRUNTIME_NODE_INSTALL: 'skip' }
if (!complete()) execSync('npm ci --no-audit --no-fund --loglevel=error', { stdio: 'inherit', env })
