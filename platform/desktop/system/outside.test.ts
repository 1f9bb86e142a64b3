import { chmodSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { SystemOutside } from './outside'

const folder = mkdtempSync(path.join(tmpdir(), 'outside-'))
const note = path.join(folder, 'a note.md')

beforeAll(() => {
  // Replaces the desktop's opener, which would start a browser.
  const opener = `#!/bin/sh\nprintf '%s\\n' "$#" "$1" > "${folder}/opened"\ncase "$1" in *unknown*) exit 3;; esac\n`
  writeFileSync(path.join(folder, 'xdg-open'), opener)
  writeFileSync(path.join(folder, 'xdg-settings'), '#!/bin/sh\necho browser.desktop\n')
  writeFileSync(path.join(folder, 'browser'), `#!/bin/sh\necho "$@" > "${folder}/opened"\n`)
  for (const program of ['xdg-open', 'xdg-settings', 'browser']) chmodSync(path.join(folder, program), 0o755)
  vi.stubEnv('XDG_DATA_HOME', folder)
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
  writeFileSync(note, '')
})
afterAll(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true })
})

const opened = () => readFileSync(path.join(folder, 'opened'), 'utf8')

test('the desktop opens addresses and files, each passed as a single argument', async () => {
  const outside = new SystemOutside(':0')
  await outside.openUrl('https://example.org/?q=a b;c')
  expect(opened()).toBe('1\nhttps://example.org/?q=a%20b;c\n')
  expect(await outside.openFile(note)).toBe('')
  expect(opened()).toBe(`1\n${note}\n`)
})

test('a browser gets all addresses with one command, and the desktop opens them if the browser crashes', async () => {
  const outside = new SystemOutside(':0')
  const addresses = ['https://a.example/', 'unknown:thing', 'https://b.example/']
  const outcomes = async () => (await outside.openUrls(addresses)).map(({ status }) => status)
  mkdirSync(path.join(folder, 'applications'))
  writeFileSync(path.join(folder, 'applications/browser.desktop'), '[Desktop Entry]\nExec=browser %U\n')
  expect(await outcomes()).toEqual(['fulfilled', 'fulfilled', 'fulfilled'])
  expect(opened()).toBe(`${addresses.join(' ')}\n`)
  writeFileSync(path.join(folder, 'browser'), '#!/bin/sh\nkill -TRAP $$\n')
  expect(await outcomes()).toEqual(['fulfilled', 'rejected', 'fulfilled'])
  expect(opened()).toBe('1\nhttps://b.example/\n')
})

test('opening fails for an unknown kind of address, for a missing file and without a display', async () => {
  const outside = new SystemOutside(':0')
  await expect(outside.openUrl('unknown:thing')).rejects.toThrow('there is no program for it')
  await expect(outside.openUrl('--help')).rejects.toThrow()
  expect(await outside.openFile(path.join(folder, 'missing.md'))).toContain('no such file')
  const withoutDisplay = new SystemOutside(null)
  await expect(withoutDisplay.openUrl('https://example.org')).rejects.toThrow('no display')
  expect(await withoutDisplay.openUrls(['https://example.org'])).toMatchObject([{ status: 'rejected' }])
})
