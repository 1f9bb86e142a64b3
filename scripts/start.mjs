// Sets up, builds and starts the application. `--dev` starts it as a development build, and again after every
// change of its sources.
import { spawn, spawnSync } from 'node:child_process'
import { watch } from 'node:fs'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import { startLocalBackend } from './local-backend.mjs'

const root = path.dirname(path.dirname(fileURLToPath(import.meta.url)))

function run(script, stdio = 'inherit') {
  return spawnSync(process.execPath, [path.join(root, 'scripts', script)], { stdio, encoding: 'utf8' })
}

for (const script of ['setup.mjs', 'build.mjs']) {
  const { status } = run(script)
  if (status !== 0) process.exit(status ?? 1)
}

const backend = await startLocalBackend().catch(error => {
  console.error(error.message)
  process.exit(1)
})

let application
let startsAgain = false

function startApplication() {
  const program = path.join(root, 'dist/main/index.js')
  application = spawn(process.execPath, [program, ...process.argv.slice(2)], { stdio: 'inherit' })
  application.on('exit', code => {
    if (startsAgain) {
      startsAgain = false
      startApplication()
      return
    }
    backend?.kill()
    process.exit(code ?? 1)
  })
}

function buildAgain() {
  const { status, stdout, stderr } = run('build.mjs', 'pipe')
  process.stdout.write(stdout + stderr)
  if (status !== 0 || !stdout) return
  startsAgain = true
  application.kill('SIGTERM')
}

startApplication()
// Ctrl+C reaches the application by itself: wait until it has put everything away.
process.on('SIGINT', () => {})
process.on('SIGTERM', () => application.kill('SIGTERM'))

if (process.argv.includes('--dev')) {
  let building
  for (const folder of ['src', 'platform', 'build']) {
    watch(path.join(root, folder), { recursive: true }, () => {
      clearTimeout(building)
      building = setTimeout(buildAgain, 200)
    })
  }
}
