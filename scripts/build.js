// `npm run build` prepares the next start, also while the server runs. It fails if anything is missing.
import './setup.js'
import { build, isBuilt } from './client.js'
import { exitWith } from './tool.js'

if (!isBuilt() && !(await build())) exitWith('网页没有生成，原来的没有改动。')
console.log('准备好了。重新启动服务器后，使用的就是这个版本。')
