// Makes what users install, in `release`, from what was built last.
import { mkdir, mkdtemp, readFile, rm } from 'node:fs/promises'
import path from 'node:path'
import { runnerImport } from 'vite'
import { layOutApplication } from './application-folder.mjs'
import { applicationIn, makeDebianPackage } from './debian-package.mjs'

const root = path.resolve(import.meta.dirname, '../..')
const target = path.join(root, 'release')

async function load(file) {
  const { module } = await runnerImport(path.join(root, file), { root, configFile: false })
  return module
}

const { version, description } = JSON.parse(await readFile(path.join(root, 'package.json'), 'utf8'))
const notes = 'platform/backend/pages/release-notes.ts'
const { releaseNotes } = await load(notes)
if (releaseNotes[0].version !== version) {
  console.error(`Say first in ${notes} what is new in version ${version}.`)
  process.exit(1)
}

const { buildSettings } = await load('src/shared/build-settings.ts')
await mkdir(target, { recursive: true })
const folder = await mkdtemp(path.join(target, 'content-'))
try {
  await layOutApplication(root, applicationIn(folder))
  const maintainer = `${buildSettings.makerName} <${buildSettings.supportEmail}>`
  console.log(await makeDebianPackage({ root, folder, target, version, description, maintainer }))
} finally {
  await rm(folder, { recursive: true })
}
