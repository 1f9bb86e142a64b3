import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, test } from 'vitest'
import { deleteVisitedAddresses } from './visited-addresses'

test('an unreadable file in the cache of one profile does not keep the questions in another', async () => {
  const browser = await mkdtemp(path.join(tmpdir(), 'browser-'))
  const cached = (profile: string) => path.join(browser, profile, 'Cache/Cache_Data/0a_0')
  // A folder can't be read as a file, not even by root.
  mkdirSync(cached('One'), { recursive: true })
  mkdirSync(path.dirname(cached('Two')), { recursive: true })
  writeFileSync(cached('Two'), '')
  deleteVisitedAddresses(browser)
  expect(existsSync(cached('Two'))).toBe(false)
  await rm(browser, { recursive: true })
})
