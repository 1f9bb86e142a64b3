// Makes a fresh clone ready, with nothing but Node: packages, and the system programs that we start.
// `--virtual-desktop` and `--tests` look for what these need as well.
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { accessSync, constants, existsSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import { takeTurn } from './turn.mjs'

const root = path.dirname(path.dirname(fileURLToPath(import.meta.url)))

/** Debian package -> the programs of which it brings one. */
const TO_BUILD = { 'g++': ['g++'], make: ['make'], python3: ['python3'] }
const TO_SHOW_WINDOWS = {
  chromium: ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome'],
}
const TO_START = {
  'pulseaudio-utils': ['parec'],
  'xdg-utils': ['xdg-open'],
  procps: ['ps'],
  zenity: ['zenity'],
  pocketsphinx: ['pocketsphinx_continuous'],
}
const VIRTUAL_DESKTOP = {
  xvfb: ['Xvfb'],
  openbox: ['openbox'],
  xdotool: ['xdotool'],
  'x11-utils': ['xprop'],
  mousepad: ['mousepad'],
  pulseaudio: ['pulseaudio'],
  'dbus-daemon': ['dbus-daemon'],
}
const TO_TEST = { xclip: ['xclip'], xterm: ['xterm'], 'gnome-terminal': ['gnome-terminal'] }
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

const missingFrom = wanted => Object.keys(wanted).filter(name => !wanted[name].some(isInstalled))

/** `needed` must be there in the end; without the rest some things don't work. */
function setUpSystem(needed, useful) {
  const missing = missingFrom({ ...needed, ...useful }).flatMap(name => [name, ...(COMPANIONS[name] ?? [])])
  if (!missing.length) return
  const list = missing.join(' ')
  if (process.getuid?.() !== 0 || !isInstalled('apt-get')) {
    console.error(`Missing system programs. On Debian: sudo apt-get install ${list}`)
  } else {
    console.log(`Installing ${list}`)
    const failure = installOnDebian(missing)
    if (failure) console.error(`Could not install ${list}:\n${failure}`)
  }
  if (missingFrom(needed).length) process.exit(1)
}

/** Gives what went wrong, if something did. */
function installOnDebian(names) {
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  const install = () =>
    spawnSync('apt-get', ['install', '-y', '--no-install-recommends', ...names], { env, encoding: 'utf8' })
  let result = install()
  if (result.status !== 0) {
    // The list of packages may be missing or old.
    spawnSync('apt-get', ['update'], { env })
    result = install()
  }
  return result.status === 0 ? '' : result.stderr.trim()
}

/** Packages are installed again when the lock file or Node's own binary interface changed. */
function setUpPackages() {
  const lockFile = readFileSync(path.join(root, 'package-lock.json'))
  const current = createHash('sha256').update(lockFile).update(process.versions.modules).digest('hex')
  const mark = path.join(root, 'node_modules', '.set-up')
  if (existsSync(mark) && readFileSync(mark, 'utf8') === current) return
  setUpSystem({}, TO_BUILD)
  console.log('Installing packages, which can take a minute or two')
  // What must be compiled takes Node's own headers, when they were installed with it, instead of loading them.
  const nodeFolder = path.resolve(process.execPath, '../..')
  const hasHeaders = existsSync(path.join(nodeFolder, 'include/node/node.h'))
  const { status, stdout, stderr } = spawnSync(
    'npm',
    ['install', '--no-audit', '--no-fund', '--loglevel=error'],
    {
      cwd: root,
      encoding: 'utf8',
      env: { ...process.env, ...(hasHeaders ? { npm_config_nodedir: nodeFolder } : {}) },
    },
  )
  if (status !== 0) {
    console.error(`The packages could not be installed:\n${stdout}${stderr}`)
    process.exit(1)
  }
  writeFileSync(mark, current)
}

const [major, minor] = process.versions.node.split('.').map(Number)
if (major < 20 || (major === 20 && minor < 19)) {
  console.error(`Node 20.19 or newer is needed; this is ${process.version}`)
  process.exit(1)
}
const isForTests = process.argv.includes('--tests')
const needsVirtualDesktop = isForTests || process.argv.includes('--virtual-desktop')
await takeTurn('set-up')
setUpSystem(
  { ...TO_SHOW_WINDOWS, ...(needsVirtualDesktop ? VIRTUAL_DESKTOP : {}), ...(isForTests ? TO_TEST : {}) },
  TO_START,
)
setUpPackages()
process.exit()
