// `npm run build` prepares the next start, also while the server runs. It fails if anything is missing.
import './setup.js'
import { build, isBuilt } from './client.js'
import { exitWith } from './tool.js'

if (!isBuilt() && !(await build())) exitWith('网页没有生成，原来的没有改动。')
