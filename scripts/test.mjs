import { spawn } from 'node:child_process'
import { run } from './install.mjs'

const { ensureBrowser } = await import('./browser.mjs')
const { generateTypes } = await import('./names.mjs')

/** Runs a script of package.json and shows its output when it ends. Returns whether it succeeded. */
function runScript(name) {
  const child = spawn(`npm run --silent ${name}`, { shell: true, stdio: ['ignore', 'pipe', 'pipe'] })
  const output = []
  for (const stream of [child.stdout, child.stderr]) stream.on('data', (chunk) => output.push(chunk))
  return new Promise((done) =>
    child.on('close', (status) => {
      console.log(`\n— ${name}\n${Buffer.concat(output)}`)
      done(status === 0)
    }),
  )
}

ensureBrowser()
// Three of the scripts generate these types, too. They leave the files alone if they are up to date.
generateTypes()
console.log('\nRunning the type check, the linter, the unit tests and the build.')
const results = await Promise.all(['check', 'lint', 'unit', 'build'].map(runScript))
if (results.includes(false)) process.exit(1)
console.log('\n— browser')
run('npm', 'run', '--silent', 'browser')
