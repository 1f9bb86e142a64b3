// Prepares a fresh clone, which needs nothing but Node: installs the npm packages, and installs or names the
// system programs that the application starts. `--virtual-desktop` and `--tests` add the programs that these
// need, `--bench` recordings of speech.
import './node-version.mjs'
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { accessSync, constants, existsSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import { buildDatabase, databaseWorks, NATIVE_PART } from './database.mjs'
import { npm } from './npm.mjs'
import { takeLock } from './start-lock.mjs'
import { TO_SHOW_WINDOWS, TO_START } from './system-packages.mjs'

const root = path.dirname(path.dirname(fileURLToPath(import.meta.url)))

/**
 * System packages to check. Each Debian package has a list of programs, of which one must be installed, or a
 * function that tells whether the system has what the package is needed for.
 */
const TO_BUILD = { 'g++': ['g++'], make: ['make'], python3: ['python3'] }
const TO_READ_CHINESE = { 'fonts-noto-cjk': hasChineseFont }
const VIRTUAL_DESKTOP = {
  xvfb: ['Xvfb'],
  openbox: ['openbox'],
  xdotool: ['xdotool'],
  'x11-utils': ['xprop'],
  mousepad: ['mousepad'],
  pulseaudio: ['pulseaudio'],
  'dbus-daemon': ['dbus-daemon'],
}
/** The package with the recordings of speech that the benchmarks use. */
const TO_MEASURE = { 'pocketsphinx-testdata': () => existsSync('/usr/share/pocketsphinx/test/data') }
const TO_TEST = {
  mutter: ['mutter'],
  muffin: ['muffin'],
  // Declares settings without which muffin doesn't start.
  'cinnamon-settings-daemon': () =>
    existsSync('/usr/share/glib-2.0/schemas/org.cinnamon.settings-daemon.peripherals.gschema.xml'),
  xwayland: ['Xwayland'],
  xclip: ['xclip'],
  xterm: ['xterm'],
  'gnome-terminal': ['gnome-terminal'],
  i3lock: ['i3lock'],
  picom: ['picom'],
  dpkg: ['dpkg-deb'],
}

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

/**
 * Whether there is any Chinese font. Minimal systems have no program that lists fonts, but know whether the
 * package is installed.
 */
function hasChineseFont() {
  const ask = (command, ...args) => spawnSync(command, args, { encoding: 'utf8' }).stdout
  if (isInstalled('fc-list')) return ask('fc-list', ':lang=zh') !== ''
  return (
    !isInstalled('dpkg-query') || ask('dpkg-query', '--status', 'fonts-noto-cjk').includes('ok installed')
  )
}

const isThere = known => (typeof known === 'function' ? known() : known.some(isInstalled))
const missingFrom = wanted => Object.keys(wanted).filter(name => !isThere(wanted[name]))

/** Missing packages that this run has already reported to the user or tried to install. */
const handledPackages = new Set()

/**
 * Installs missing system packages, or only names them when the user isn't root or the system has no apt-get.
 * Exits when a `needed` one is still missing; without `useful` ones, only some features don't work.
 */
function setUpSystem(needed, useful) {
  const missing = missingFrom({ ...needed, ...useful }).filter(name => !handledPackages.has(name))
  for (const name of missing) handledPackages.add(name)
  if (!missing.length) return
  const list = missing.join(' ')
  if (process.getuid?.() !== 0 || !isInstalled('apt-get')) {
    console.error(`Missing on this system. On Debian: sudo apt-get install ${list}`)
  } else {
    console.log(`Installing ${list}`)
    const failure = installOnDebian(missing)
    if (failure) console.error(`Could not install ${list}:\n${failure}`)
  }
  if (missingFrom(needed).length) process.exit(1)
}

/** Installs Debian packages. Returns the error message, or an empty string after a success. */
function installOnDebian(names) {
  // Updates the package list first: with an outdated one, apt would install an outdated browser. If that
  // fails, as without a network, the old list may still do for packages that are on this machine.
  runApt('update')
  const { status, stderr } = runApt('install', '-y', '--no-install-recommends', ...names)
  return status === 0 ? '' : stderr.trim()
}

const APT_PATIENCE_MS = 300_000

/**
 * Runs apt-get, and waits while another one holds a lock, such as the one that installs the system's updates.
 * apt-get's own option for that covers only some of its locks.
 */
function runApt(...args) {
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive', LC_ALL: 'C.UTF-8' }
  const end = Date.now() + APT_PATIENCE_MS
  for (;;) {
    const result = spawnSync('apt-get', args, { env, encoding: 'utf8' })
    if (!result.stderr.includes('Could not get lock') || Date.now() > end) return result
    spawnSync('sleep', ['1'])
  }
}

function reportFailedPackages(error) {
  console.error(`The packages could not be installed:\n${error.message}`)
  process.exit(1)
}

/** Installs the npm packages, unless the lock file is the same as the last time. */
async function setUpPackages() {
  const current = createHash('sha256')
    .update(readFileSync(path.join(root, 'package-lock.json')))
    .digest('hex')
  const mark = path.join(root, 'node_modules', '.set-up')
  if (existsSync(mark) && readFileSync(mark, 'utf8') === current) return
  console.log('Installing packages, which can take a minute or two')
  const options = [
    '--no-save',
    '--include=dev',
    '--ignore-scripts',
    '--no-audit',
    '--no-fund',
    '--loglevel=error',
  ]
  const installed = npm(root, ['install', ...options]).catch(reportFailedPackages)
  setUpSystem({}, TO_BUILD)
  await installed
  writeFileSync(mark, current)
}

/** Installs the native part of the database package, unless it already works with this version of Node. */
async function setUpDatabase() {
  const file = path.join(root, 'node_modules/better-sqlite3', NATIVE_PART)
  if (databaseWorks(root, process.execPath, file)) return
  setUpSystem({}, TO_BUILD)
  console.log('Building the database for this version of Node, which can take a minute or two')
  await buildDatabase(root, process.execPath, file).catch(reportFailedPackages)
}

const isForTests = process.argv.includes('--tests')
const needsVirtualDesktop = isForTests || process.argv.includes('--virtual-desktop')
await takeLock('set-up')
await setUpPackages()
// The database and the browser take longest, so both are set up at the same time.
const database = setUpDatabase()
setUpSystem(
  { ...TO_SHOW_WINDOWS, ...(needsVirtualDesktop ? VIRTUAL_DESKTOP : {}), ...(isForTests ? TO_TEST : {}) },
  { ...TO_START, ...TO_READ_CHINESE, ...(process.argv.includes('--bench') ? TO_MEASURE : {}) },
)
await database
process.exit()
