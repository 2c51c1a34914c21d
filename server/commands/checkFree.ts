// Ends with a reason if a server already runs: before a start installs or builds anything.
import { checkFolder, checkPort, portSetting } from './lifecycle'

await checkPort(portSetting())
checkFolder()
