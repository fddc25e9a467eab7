// Ends the process if the port is in use, before anything is installed or built: the running service uses the same folders.
// Must not import any package.
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { createServer } from 'node:net'
import './checkNodeVersion.mjs'

for (const file of ['.env.local', '.env']) if (existsSync(file)) process.loadEnvFile(file)
const { PORT = '8400' } = process.env
const server = createServer()
try {
  await once(server.listen(Number(PORT), '127.0.0.1'), 'listening')
} catch (error) {
  const isInUse = error.code === 'EADDRINUSE'
  console.error(
    `\n  Port ${PORT} ${isInUse ? 'is already in use' : "can't be used"}. Set PORT to another number.\n`,
  )
  process.exit(1)
}
server.close()
