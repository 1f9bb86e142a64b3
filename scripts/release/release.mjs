// Packs the last build into `release`, as a Debian package. With the maker's key in NUV_UPDATE_KEY, also
// writes the signed update that installed versions download.
import { mkdir, mkdtemp, readFile, rm } from 'node:fs/promises'
import path from 'node:path'
import { runnerImport } from 'vite'
import { layOutApplication } from './application-folder.mjs'
import { applicationIn, makeDebianPackage } from './debian-package.mjs'
import { makeUpdate, publicKeyOf, readKey } from './update.mjs'

const root = path.resolve(import.meta.dirname, '../..')
const target = path.join(root, 'release')

function fail(message) {
  console.error(message)
  process.exit(1)
}

async function load(file) {
  const { module } = await runnerImport(path.join(root, file), { root, configFile: false })
  return module
}

const { version, description } = JSON.parse(await readFile(path.join(root, 'package.json'), 'utf8'))
const notes = 'platform/backend/pages/release-notes.ts'
const { releaseNotes } = await load(notes)
if (releaseNotes[0].version !== version)
  fail(`Version ${version} has no release notes yet. Add them to ${notes} first.`)

globalThis.NUV_BUILD_SETTINGS = JSON.parse(process.env.NUV_BUILD_SETTINGS || '{}')
const { buildSettings } = await load('src/shared/build-settings.ts')
const key = process.env.NUV_UPDATE_KEY ? readKey(process.env.NUV_UPDATE_KEY) : null
if (key && publicKeyOf(key) !== buildSettings.updateKey)
  fail(
    `Installed versions would refuse the update. Their build setting updateKey must be ${publicKeyOf(key)}`,
  )

await mkdir(target, { recursive: true })
const folder = await mkdtemp(path.join(target, 'content-'))
try {
  const application = applicationIn(folder)
  await layOutApplication(root, application)
  const writePackage = async () => {
    const maintainer = `${buildSettings.makerName} <${buildSettings.supportEmail}>`
    const file = await makeDebianPackage({ root, folder, target, version, description, maintainer })
    console.log(`Debian package: ${path.relative(root, file)}`)
  }
  const writeUpdate = async () => {
    if (!key) return console.log('No update for installed versions: NUV_UPDATE_KEY holds no key to sign it.')
    const { THIS_SYSTEM: system } = await load('platform/desktop/updater/installed-versions.ts')
    const { signedLine } = await load('platform/desktop/updater/feed.ts')
    const updates = path.join(target, 'updates')
    await makeUpdate({ application, target: updates, version, system, key, signedLine })
    console.log(`Update, to be copied to /releases on the update host: ${path.relative(root, updates)}`)
  }
  // Packs the Debian package and the update at the same time, since each spends a while compressing.
  await Promise.all([writePackage(), writeUpdate()])
} finally {
  await rm(folder, { recursive: true })
}
