// Installs what the project needs, unless it is there already.
import { advice, details, install, isComplete, mendDriver } from './packages.js'
import { exitWith, takeTurn } from './tool.js'

await takeTurn()
if (!isComplete() && !(await install())) exitWith(`程序包没有装好，原来的没有改动。${advice()}，然后再试。${details}`)
await mendDriver()
