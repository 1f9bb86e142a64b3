import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, test } from 'vitest'
import { markProfile, prepareProfile } from './profile'

test('a start waits for the browser of a killed application, which has yet to lock the profile', async () => {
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
