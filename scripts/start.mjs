// Sets up, builds and starts the application; `--dev` starts it as a development build.
import { spawn, spawnSync } from 'node:child_process'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import { startLocalBackend } from './local-backend.mjs'

const scripts = path.dirname(fileURLToPath(import.meta.url))

for (const step of ['setup.mjs', 'build.mjs']) {
  const { status } = spawnSync(process.execPath, [path.join(scripts, step)], { stdio: 'inherit' })
  if (status !== 0) process.exit(status ?? 1)
}

const backend = await startLocalBackend().catch(error => {
  console.error(error.message)
  process.exit(1)
})
const application = spawn(
  process.execPath,
  [path.join(scripts, '../dist/main/index.js'), ...process.argv.slice(2)],
  { stdio: 'inherit' },
)
application.on('exit', code => {
  backend?.kill()
  process.exit(code ?? 1)
})
// Ctrl+C reaches the application by itself: wait until it has put everything away.
process.on('SIGINT', () => {})
process.on('SIGTERM', () => application.kill('SIGTERM'))
