// Ends a start by a Node that what is installed doesn't run on, before anything is. Older ones have to understand this.
import { readFileSync } from 'node:fs'

const { engines } = JSON.parse(readFileSync(new URL('../package.json', import.meta.url), 'utf8'))
const [major, minor] = process.versions.node.split('.').map(Number)
const fits = engines.node.split('||').some((range) => {
  const [from, least] = range.match(/\d+/g).map(Number)
  return major === from ? minor >= least : major > from && range.includes('>')
})
if (!fits) {
  console.error(`\n  Needs Node.js 20.19, or 22.12 or newer. This is ${process.versions.node}.\n`)
  process.exit(1)
}
