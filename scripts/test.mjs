import { run } from './install.mjs'

const { needBrowser } = await import('./browser.mjs')
needBrowser()
for (const step of ['check', 'lint', 'unit', 'build', 'browser']) {
  console.log(`\n— ${step}`)
  run('npm', 'run', '--silent', step)
}
