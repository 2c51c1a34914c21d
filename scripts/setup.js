// Installs what the project needs, unless it is there already.
import { details, install, isComplete, mendDriver } from './packages.js'
import { exitWith, takeTurn } from './tool.js'

await takeTurn()
if (!isComplete() && !(await install())) exitWith(`程序包没有装好，原来的没有改动。请检查网络和磁盘空间，然后再试。${details}`)
await mendDriver()
