import { run } from './install.mjs'

const { ensureBrowser } = await import('./browser.mjs')
ensureBrowser()
for (const step of ['check', 'lint', 'unit', 'build', 'browser']) {
  console.log(`\n— ${step}`)
  run('npm', 'run', '--silent', step)
}
