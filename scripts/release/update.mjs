import { createHash, createPrivateKey, createPublicKey, sign } from 'node:crypto'
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { create } from 'tar'
import { C_LIBRARY } from './c-library.mjs'

/** The maker's Ed25519 key, from Base64 of its DER form. */
export const readKey = text =>
  createPrivateKey({ key: Buffer.from(text, 'base64'), format: 'der', type: 'pkcs8' })

/** As the build settings have it. */
export const publicKeyOf = key =>
  createPublicKey(key).export({ format: 'der', type: 'spki' }).toString('base64')

/** Writes what the update host serves below `/releases`. `system` is that of this build, as the updater names it. */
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
  // Every system but Windows asks for this one.
  await writeFile(path.join(target, 'version-meta.json'), JSON.stringify({ platforms: { macos: newest } }))
}
