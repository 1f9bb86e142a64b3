// Sets up, builds and starts the application with its local back end. Without a display, or with `--speak FILE.wav`,
// it demonstrates itself on a virtual one. `--dev` starts it as a development build, and again after every change of
// its sources.
import { spawn, spawnSync } from 'node:child_process'
import { watch } from 'node:fs'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import { parseArgs } from 'node:util'
import { joinLocalBackend } from './local-backend.mjs'
import { enterMenu } from './menu-entries.mjs'
import { readDuration } from './recording.mjs'
import { takeTurn, tryTurn } from './turn.mjs'

const root = path.dirname(path.dirname(fileURLToPath(import.meta.url)))

function readOptions() {
  try {
    const options = { speak: { type: 'string' }, dev: { type: 'boolean' } }
    return parseArgs({ options }).values
  } catch (error) {
    fail(`${error.message}. Known are --speak FILE.wav and --dev.`)
  }
}

function fail(message) {
  console.error(message)
  process.exit(1)
}

function run(script, args = [], stdio = 'inherit') {
  return spawnSync(process.execPath, [path.join(root, 'scripts', script), ...args], {
    stdio,
    encoding: 'utf8',
  })
}

function prepare(...setUpOptions) {
  for (const [script, args] of [['setup.mjs', setUpOptions], ['build.mjs']]) {
    const { status } = run(script, args)
    if (status !== 0) process.exit(status ?? 1)
  }
}

async function demonstrate(file) {
  const recording = { file, seconds: await readDuration(file).catch(error => fail(error.message)) }
  prepare('--virtual-desktop')
  const { runnerImport } = await import('vite')
  const { module } = await runnerImport(path.join(root, 'demo/demonstration.ts'), { root, configFile: false })
  await module
    .demonstrate(recording, path.join(root, 'dist/demonstration.png'))
    .catch(error => fail(error.message))
  process.exit()
}

async function start(isDevelopment) {
  const endTurn = await takeTurn('start')
  // A window that is open loads more of its files later: they stay as they are.
  const isFirst = tryTurn(isDevelopment ? 'develop' : 'use')
  if (isFirst) {
    prepare()
    enterMenu()
  }
  endTurn()
  // Without one the application opens all the same, and tells its user why.
  const backend = await joinLocalBackend().then(
    port => ({ NUV_BACKEND_PORT: port }),
    error => ({ NUV_BACKEND_FAILURE: error.reason }),
  )
  console.log(
    isFirst
      ? 'Nuvra opens its window and keeps listening when you close it. Ctrl+C here ends it.'
      : 'Nuvra is open already: its window comes to the front.',
  )
  const program = [path.join(root, 'dist/main/index.js'), ...(isDevelopment ? ['--dev'] : [])]
  let application
  let startsAgain = false

  function startApplication() {
    application = spawn(process.execPath, program, {
      stdio: ['inherit', 'inherit', 'inherit', 'ipc'],
      env: {
        ...process.env,
        NUV_START_SCRIPT: fileURLToPath(import.meta.url),
        ...backend,
      },
    })
    // It asks to be started again, as after a change of its settings.
    application.on('message', () => {
      startsAgain = true
    })
    application.on('exit', code => {
      if (startsAgain) {
        startsAgain = false
        startApplication()
        return
      }
      process.exit(code ?? 1)
    })
  }

  function buildAgain() {
    const { status, stdout, stderr } = run('build.mjs', ['--details'], 'pipe')
    process.stdout.write(stdout + stderr)
    if (status !== 0 || !stdout) return
    startsAgain = true
    application.kill('SIGTERM')
  }

  startApplication()
  // Ctrl+C and the end of the terminal reach the application by themselves: wait until it has put everything away.
  for (const signal of ['SIGINT', 'SIGHUP']) process.on(signal, () => {})
  process.on('SIGTERM', () => application.kill('SIGTERM'))

  if (isDevelopment) {
    let building
    for (const folder of ['src', 'platform', 'build']) {
      watch(path.join(root, folder), { recursive: true }, () => {
        clearTimeout(building)
        building = setTimeout(buildAgain, 200)
      })
    }
  }
}

const { speak, dev } = readOptions()
// npm runs scripts in the folder of the package; the user named the file from theirs.
const recording = speak && path.resolve(process.env.INIT_CWD ?? '', speak)
if (recording || !(process.env.DISPLAY || dev))
  await demonstrate(recording ?? path.join(root, 'demo/go-forward.wav'))
else await start(dev)
