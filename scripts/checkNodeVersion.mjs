// Ends the process if this version of Node.js isn't supported. The code has to run on old versions, too.
import { readFileSync } from 'node:fs'

const { engines } = JSON.parse(readFileSync(new URL('../package.json', import.meta.url), 'utf8'))
const [major, minor] = process.versions.node.split('.').map(Number)
const isSupported = engines.node.split('||').some((range) => {
  const [minMajor, minMinor] = range.match(/\d+/g).map(Number)
  return major === minMajor ? minor >= minMinor : major > minMajor && range.includes('>')
})
if (!isSupported) {
  console.error(`\n  This is Node.js ${process.versions.node}. Install version 22.12 or newer, or 20.19.\n`)
  process.exit(1)
}
