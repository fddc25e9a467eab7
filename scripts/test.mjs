import { spawn } from 'node:child_process'
import { run } from './install.mjs'

const { ensureBrowser } = await import('./browser.mjs')
const { generateTypes } = await import('./names.mjs')

/**
 * Runs a script of package.json, with its arguments. Resolves with what it has printed, unless `stdio` is 'inherit'.
 */
function runScript(script, stdio = 'pipe') {
  const child = spawn(`npm run --silent ${script}`, { shell: true, stdio })
  const output = []
  for (const stream of [child.stdout, child.stderr]) stream?.on('data', (chunk) => output.push(chunk))
  return new Promise((done) =>
    child.on('close', (status) =>
      done({
        name: script.split(' ')[0],
        output: Buffer.concat(output).toString().trim(),
        hasSucceeded: status === 0,
      }),
    ),
  )
}

ensureBrowser()
// The scripts below generate these types, too. They leave the files alone if they are up to date.
generateTypes()

console.log('\n— unit (the type check, the linter and the build run at the same time)')
const inBackground = ['check', 'lint', 'build -- --logLevel warn'].map((script) => runScript(script))
const unitTests = await runScript('unit', 'inherit')
const others = await Promise.all(inBackground)
for (const { name, output } of others) console.log(`\n— ${name}\n${output || 'Nothing to report.'}`)

const failed = [unitTests, ...others].filter(({ hasSucceeded }) => !hasSucceeded)
if (failed.length) {
  console.error(`\nFailed: ${failed.map(({ name }) => name).join(', ')}. See above.`)
  process.exitCode = 1
} else {
  console.log('\n— browser')
  run('npm', 'run', '--silent', 'browser')
}
