/*
 * Encrypts API keys with the vault of the desktop and opens them again. A sealed key carries its
 * shortened form beside the cipher, so that it can be shown without being decrypted. Failures
 * surface as an AgentSecretError, whose code tells callers whether encryption is unavailable or
 * this one key can't be read.
 */
import { z } from 'zod'
import type { Vault } from '#desktop/contract'
import type { StoredKeyView } from '#shared/agent/model'
import { mt } from '../../base/language'

export const sealedSecretSchema = z.object({
  /** The encrypted API key as Base64. */
  cipher: z.string().min(1),
  /** The shortened API key that the user gets to see. */
  masked: z.string(),
})
export type SealedSecret = z.infer<typeof sealedSecretSchema>

export class AgentSecretError extends Error {
  override readonly name = 'AgentSecretError'
  readonly code: 'encryption_unavailable' | 'decrypt_failed'

  constructor(code: AgentSecretError['code'], message: string) {
    super(message)
    this.code = code
  }
}

/**
 * A vault that throws when asked counts as unavailable.
 */
export function canSeal(vault: Vault): boolean {
  try {
    return vault.isAvailable()
  } catch {
    return false
  }
}

export function sealSecret(vault: Vault, key: string): SealedSecret {
  if (!canSeal(vault)) {
    throw new AgentSecretError('encryption_unavailable', mt('系统加密存储不可用，无法安全保存 API Key'))
  }
  // The key is trimmed before both steps, so that the shortened form matches what was encrypted.
  const trimmed = key.trim()
  return { cipher: Buffer.from(vault.seal(trimmed)).toString('base64'), masked: maskSecret(trimmed) }
}

export function openSecret(vault: Vault, { cipher }: SealedSecret): string {
  if (!canSeal(vault)) {
    throw new AgentSecretError('encryption_unavailable', mt('系统加密存储不可用，无法读取 API Key'))
  }
  try {
    return vault.open(Buffer.from(cipher, 'base64'))
  } catch {
    throw new AgentSecretError('decrypt_failed', mt('API Key 无法解密，请重新填写'))
  }
}

export const viewOfSecret = (secret: SealedSecret | undefined): StoredKeyView =>
  secret ? { configured: true, masked: secret.masked } : { configured: false, masked: null }

/** Shortens an API key for display. The rest is enough for users to tell their keys apart. */
export function maskSecret(key: string): string {
  // Short keys show less, so that the visible part doesn't give away most of them.
  if (key.length < 5) return '…'
  if (key.length < 12) return `…${key.slice(-2)}`
  // A prefix such as "sk-" is kept whole, otherwise the first three characters are:
  // "sk-0123456789abcdef" becomes "sk-…cdef".
  const [prefix = key.slice(0, 3)] = key.match(/^[a-z]{2,4}[-_]/i) ?? []
  return `${prefix}…${key.slice(-4)}`
}
