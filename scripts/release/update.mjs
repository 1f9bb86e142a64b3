import { createHash, createPrivateKey, createPublicKey, sign } from 'node:crypto'
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { create } from 'tar'
import { C_LIBRARY } from './c-library.mjs'

/** Reads the maker's private Ed25519 key from the Base64 of its DER form. */
export const readKey = text =>
  createPrivateKey({ key: Buffer.from(text, 'base64'), format: 'der', type: 'pkcs8' })

/** The public key in the form that the build setting `updateKey` has. */
export const publicKeyOf = key =>
  createPublicKey(key).export({ format: 'der', type: 'spki' }).toString('base64')

/**
 * Writes the files that the update host serves below `/releases`. `system` names this build's system and
 * architecture, as the updater does.
 */
export async function makeUpdate({ application, target, version, system, key, signedLine }) {
  await rm(target, { recursive: true, force: true })
  await mkdir(target, { recursive: true })
  const url = `nuvra-${version}-${system}.tgz`
  const archive = path.join(target, url)
  await create({ file: archive, cwd: application, gzip: true, portable: true }, ['.'])

  const sha256 = createHash('sha256')
    .update(await readFile(archive))
    .digest('hex')
  const signature = sign(null, Buffer.from(signedLine(version, { sha256 })), key).toString('base64')
  const feed = { version, packages: { [system]: { url, sha256, signature, cLibrary: C_LIBRARY } } }
  const newest = {
    latest_version: version,
    min_supported_version: '0.0.0',
    force_upgrade: false,
    download_url: '',
    release_notes: '',
  }
  await writeFile(path.join(target, 'feed.json'), JSON.stringify(feed))
  // Lists the version under "macos", where applications on every system but Windows look it up.
  await writeFile(path.join(target, 'version-meta.json'), JSON.stringify({ platforms: { macos: newest } }))
}
