import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, test } from 'vitest'
import { markProfile, prepareProfile } from './profile'

test('new settings are added to the profile of an older version, and a damaged file is replaced', async () => {
  const folder = await mkdtemp(path.join(tmpdir(), 'profile-'))
  const file = path.join(folder, 'Default/Preferences')
  const preferences = async () => JSON.parse(await readFile(file, 'utf8'))
  await prepareProfile(folder)
  const wanted = await preferences()
  const stored = {
    autofill: { profile_enabled: true, seen: [1, 2] },
    translate: 'damaged',
    zoom: { level: 2 },
  }
  await writeFile(file, JSON.stringify(stored))
  await prepareProfile(folder)
  expect(await preferences()).toEqual({
    ...wanted,
    autofill: { ...wanted.autofill, seen: [1, 2] },
    zoom: { level: 2 },
  })
  await writeFile(file, '{"half')
  await prepareProfile(folder)
  expect(await preferences()).toEqual(wanted)
  await rm(folder, { recursive: true })
})

test('a start waits for the browser of a killed application to exit, even if it has not locked the profile yet', async () => {
  const folder = await mkdtemp(path.join(tmpdir(), 'profile-'))
  await prepareProfile(folder)
  const lastAct = 'read -r line; touch "$0/ended"'
  const browser = spawn('sh', ['-c', lastAct, folder, `--user-data-dir=${folder}`], { detached: true })
  markProfile(folder, browser.pid!)
  const ready = prepareProfile(folder)
  browser.stdin.end()
  await ready
  expect(existsSync(path.join(folder, 'ended'))).toBe(true)
  await rm(folder, { recursive: true })
})
