import { mkdtempSync, rmSync, statSync, truncateSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { KeyFileVault } from './vault'

const folder = mkdtempSync(path.join(tmpdir(), 'vault-'))
afterAll(() => rmSync(folder, { recursive: true }))

test("a sealed text can be opened again, but only with the same user's key", () => {
  const keys = path.join(folder, 'keys')
  const sealed = new KeyFileVault(keys).seal('token 秘密')
  expect(Buffer.from(sealed).includes('token')).toBe(false)
  expect(new KeyFileVault(keys).open(sealed)).toBe('token 秘密')
  expect(new KeyFileVault(keys).seal('token 秘密')).not.toEqual(sealed)
  expect(statSync(path.join(keys, 'key')).mode & 0o777).toBe(0o600)
  expect(statSync(keys).mode & 0o777).toBe(0o700)

  const stranger = new KeyFileVault(path.join(folder, 'other'))
  expect(stranger.isAvailable()).toBe(true)
  expect(() => stranger.open(sealed)).toThrow()
  const changed = sealed.with(-1, sealed.at(-1)! ^ 1)
  for (const foreign of [changed, sealed.subarray(0, 20), Buffer.from('plain text that nobody ever sealed')])
    expect(() => new KeyFileVault(keys).open(foreign)).toThrow()
})

test('a key file that a power failure has left empty is replaced', () => {
  const keys = path.join(folder, 'emptied')
  new KeyFileVault(keys).seal('token')
  truncateSync(path.join(keys, 'key'))
  const vault = new KeyFileVault(keys)
  expect(vault.isAvailable()).toBe(true)
  expect(new KeyFileVault(keys).open(vault.seal('token'))).toBe('token')
})
