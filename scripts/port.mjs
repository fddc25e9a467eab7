// Ends a start whose port is taken before it installs or builds anything: the service that runs there lives by the same
// folders. Uses nothing but Node itself.
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { createServer } from 'node:net'
import './node.mjs'

for (const file of ['.env.local', '.env']) if (existsSync(file)) process.loadEnvFile(file)
const { PORT = '8400' } = process.env
const trial = createServer()
try {
  await once(trial.listen(Number(PORT), '127.0.0.1'), 'listening')
} catch (error) {
  const taken = error.code === 'EADDRINUSE'
  console.error(`\n  Port ${PORT} ${taken ? 'is taken' : "can't be used"}. Name another in PORT.\n`)
  process.exit(1)
}
trial.close()
