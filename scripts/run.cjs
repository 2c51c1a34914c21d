// `node scripts/run.cjs NAME` runs a script of this folder. Even old versions of Node.js can read this file, and say so.
const { engines } = require('../package.json')

const numbers = (version) => version.match(/\d+/g).map(Number)
const [major, minor] = numbers(process.versions.node)
const [neededMajor, neededMinor] = numbers(engines.node)
if (major < neededMajor || (major === neededMajor && minor < neededMinor)) {
  const needed = `${neededMajor}.${neededMinor}`
  console.error(`需要 Node.js ${needed} 或更新的版本，这里是 ${process.versions.node}。安装方法见 docs/installing.md。`)
  process.exit(1)
}
const [name] = process.argv.splice(2, 1)
import(`./${name}.js`)
