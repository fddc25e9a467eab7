import { spawn } from 'node:child_process'
import { run } from './install.mjs'

const { ensureBrowser } = await import('./browser.mjs')
const { generateTypes } = await import('./names.mjs')

/**
 * Runs a script of package.json. Returns whether it has succeeded, and what it has printed. If `stdio` is 'inherit', its
 * output appears in the terminal instead.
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
// The steps below need these types. Generated first, so that no two steps write them at the same time.
generateTypes()

console.log('\n— unit (the type check, the linter and the build run at the same time)')
const inBackground = ['check', 'lint', 'build -- --logLevel warn'].map((script) => runScript(script))
const unitTests = await runScript('unit', 'inherit')
const others = await Promise.all(inBackground)
for (const { name, output, hasSucceeded } of others) {
  const withoutOutput = hasSucceeded
    ? 'Nothing to report.'
    : 'Ended without a message. Is there enough memory?'
  console.log(`\n— ${name}\n${output || withoutOutput}`)
}

const failed = [unitTests, ...others].filter(({ hasSucceeded }) => !hasSucceeded)
if (failed.length) {
  console.error(`\nFailed: ${failed.map(({ name }) => name).join(', ')}. See above.`)
  process.exitCode = 1
} else {
  console.log('\n— browser')
  if (!run('node_modules/@playwright/test/cli.js', 'test')) process.exitCode = 1
}
