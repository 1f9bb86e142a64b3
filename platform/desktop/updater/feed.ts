// The feed of the update server, which announces the newest version. Nuvra's maker signs a line for each
// package with its version, its system and the digest of its bytes, so that neither an old nor a foreign
// package can pass for the newest.
import { createPublicKey, verify } from 'node:crypto'
import { z } from 'zod'
import { THIS_SYSTEM } from './installed-versions'

const packageSchema = z.object({
  /** Address of the package, a gzipped tar archive of the application, absolute or relative to the feed. */
  url: z.string(),
  sha256: z.string(),
  /** Ed25519 signature of `signedLine`, in Base64. */
  signature: z.string(),
  /** The oldest version of the system's C library with which the package runs. */
  cLibrary: z.string(),
})
export type UpdatePackage = z.infer<typeof packageSchema>

const feedSchema = z.object({
  version: z.string().regex(/^\d+\.\d+\.\d+$/),
  packages: z.record(z.string(), packageSchema),
})
export type Feed = z.infer<typeof feedSchema>

const TIMEOUT_MS = 10_000

export async function fetchFeed(url: string): Promise<Feed> {
  const response = await fetch(url, { signal: AbortSignal.timeout(TIMEOUT_MS) })
  if (!response.ok) throw new Error(`HTTP ${response.status}`)
  return feedSchema.parse(await response.json())
}

export const signedLine = (version: string, { sha256 }: Pick<UpdatePackage, 'sha256'>) =>
  `${version} ${THIS_SYSTEM} ${sha256}`

export function isSigned(version: string, offered: UpdatePackage, publicKey: string): boolean {
  const key = createPublicKey({ key: Buffer.from(publicKey, 'base64'), format: 'der', type: 'spki' })
  return verify(
    null,
    Buffer.from(signedLine(version, offered)),
    key,
    Buffer.from(offered.signature, 'base64'),
  )
}
