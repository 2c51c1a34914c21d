// Runs a command of `server/commands`, which needs the packages that `npm start` installs.
import { hasPackages, mendDriver } from './packages.js'
import { endTurn, exitWith } from './tool.js'

if (!hasPackages()) exitWith('还没有安装，请先运行 npm start。')
await mendDriver()
endTurn()
const [name] = process.argv.splice(2, 1)
await import('tsx')
await import(`../server/commands/${name}.ts`)
