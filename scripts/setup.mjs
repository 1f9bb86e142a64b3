// Makes a fresh clone ready, with nothing but Node: packages, and the system programs that we start.
// `--tests` looks for what the tests need as well.
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { accessSync, constants, existsSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { fileURLToPath } from 'node:url'

const root = path.dirname(path.dirname(fileURLToPath(import.meta.url)))

/** Debian package -> a program that it brings. */
const TO_BUILD = { 'g++': 'g++', make: 'make', python3: 'python3' }
const TO_START = {
  chromium: 'chromium',
  'pulseaudio-utils': 'parec',
  'xdg-utils': 'xdg-open',
  zenity: 'zenity',
  pocketsphinx: 'pocketsphinx_continuous',
}
const TO_TEST = {
  xvfb: 'Xvfb',
  openbox: 'openbox',
  xdotool: 'xdotool',
  'x11-utils': 'xprop',
  xclip: 'xclip',
  mousepad: 'mousepad',
  xterm: 'xterm',
  pulseaudio: 'pulseaudio',
  'dbus-daemon': 'dbus-daemon',
}
/** What programs need beside themselves. */
const COMPANIONS = { pocketsphinx: ['pocketsphinx-en-us'] }

function isInstalled(program) {
  return (process.env.PATH ?? '').split(path.delimiter).some(folder => {
    try {
      accessSync(path.join(folder, program), constants.X_OK)
      return true
    } catch {
      return false
    }
  })
}

function setUpSystem(wanted) {
  const missing = Object.entries(wanted).flatMap(([name, program]) =>
    isInstalled(program) ? [] : [name, ...(COMPANIONS[name] ?? [])],
  )
  if (!missing.length) return
  const list = missing.join(' ')
  if (process.getuid?.() !== 0 || !isInstalled('apt-get')) {
    console.error(`Missing system programs. On Debian: sudo apt-get install ${list}`)
    return
  }
  console.log(`Installing ${list}`)
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  const install = () =>
    spawnSync('apt-get', ['install', '-y', '--no-install-recommends', ...missing], { env, encoding: 'utf8' })
  let result = install()
  if (result.status !== 0) {
    spawnSync('apt-get', ['update'], { env })
    result = install()
  }
  if (result.status !== 0) console.error(`Could not install ${list}:\n${result.stderr.trim()}`)
}

/** Packages are installed again when the lock file or Node's own binary interface changed. */
function setUpPackages() {
  const lockFile = readFileSync(path.join(root, 'package-lock.json'))
  const current = createHash('sha256').update(lockFile).update(process.versions.modules).digest('hex')
  const mark = path.join(root, 'node_modules', '.set-up')
  if (existsSync(mark) && readFileSync(mark, 'utf8') === current) return
  console.log('Installing packages')
  // What must be compiled takes Node's own headers, when they were installed with it, instead of loading them.
  const nodeFolder = path.resolve(process.execPath, '../..')
  const hasHeaders = existsSync(path.join(nodeFolder, 'include/node/node.h'))
  const { status } = spawnSync('npm', ['install', '--no-audit', '--no-fund', '--loglevel=error'], {
    cwd: root,
    stdio: 'inherit',
    env: { ...process.env, ...(hasHeaders ? { npm_config_nodedir: nodeFolder } : {}) },
  })
  if (status !== 0) {
    console.error('The packages could not be installed')
    process.exit(1)
  }
  writeFileSync(mark, current)
}

const [major, minor] = process.versions.node.split('.').map(Number)
if (major < 20 || (major === 20 && minor < 19)) {
  console.error(`Node 20.19 or newer is needed; this is ${process.version}`)
  process.exit(1)
}
setUpSystem({ ...TO_BUILD, ...TO_START, ...(process.argv.includes('--tests') ? TO_TEST : {}) })
setUpPackages()
