import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { hasLoginItem, loginItemWorks, setLoginItem } from './login-item'

const folder = mkdtempSync(path.join(tmpdir(), 'login-item-'))
beforeAll(() => void vi.stubEnv('XDG_CONFIG_HOME', folder))
afterAll(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true })
})

test('a login item whose program was moved is recognised, whatever characters the path contains', () => {
  const program = path.join(folder, '100% my $apps "a\\b"')
  writeFileSync(program, '')
  setLoginItem('Nuvra', [process.execPath, program], true)
  expect(loginItemWorks('Nuvra')).toBe(true)
  rmSync(program)
  expect(loginItemWorks('Nuvra')).toBe(false)
  setLoginItem('Nuvra', [], false)
})

test('a login item has the whole command, whatever characters the path contains', () => {
  setLoginItem('Nuvra', ['/opt/100% my $apps/node', 'a"b\\c'], true)
  const entry = readFileSync(path.join(folder, 'autostart/nuvra.desktop'), 'utf8')
  expect(entry).toContain(String.raw`Exec="/opt/100%% my \\$apps/node" "a\\"b\\\\c"`)
  expect(hasLoginItem('Nuvra')).toBe(true)
  writeFileSync(path.join(folder, 'autostart/nuvra.desktop'), `${entry}Hidden=true\n`)
  expect(hasLoginItem('Nuvra')).toBe(false)
  setLoginItem('Nuvra', [], false)
  expect(readdirSync(path.join(folder, 'autostart'))).toEqual([])
  expect(hasLoginItem('Nuvra')).toBe(false)
})
