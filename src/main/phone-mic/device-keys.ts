import type { Vault } from '#desktop/contract'

const BASE64 = /^[\w+/-]+={0,2}$/
const KEY_BYTES = 32

export function isValidDeviceKey(text: string): boolean {
  return BASE64.test(text) && Buffer.from(text, 'base64').length === KEY_BYTES
}

/**
 * Encrypts the key of a paired device for storing it. Throws where encryption isn't available, so that no key
 * is ever stored in plain text.
 */
export function sealDeviceKey(vault: Vault, key: string): string {
  if (!vault.isAvailable()) throw new Error('String encryption is not available')
  return Buffer.from(vault.seal(key)).toString('base64')
}

/**
 * Decrypts the stored key of a paired device. Also accepts one that was stored before keys were encrypted.
 * `null` if the key is unreadable.
 */
export function unsealDeviceKey(vault: Vault, stored: string): string | null {
  return [unseal(vault, stored), stored].find(key => key !== null && isValidDeviceKey(key)) ?? null
}

function unseal(vault: Vault, stored: string): string | null {
  try {
    return vault.isAvailable() ? vault.open(Buffer.from(stored, 'base64')) : null
  } catch {
    return null
  }
}
