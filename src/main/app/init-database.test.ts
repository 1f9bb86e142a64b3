import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type FakeDesktop, installFakeDesktop } from '../base/testing/fake-desktop'
import { createStores } from '../database'
import { startApplication } from './start'

vi.mock('better-sqlite3', () => {
  class Sqlite {
    static SqliteError = class extends Error {}
    constructor() {
      const message = 'The module was compiled against a different Node.js version'
      throw Object.assign(new Error(message), { code: 'ERR_DLOPEN_FAILED' })
    }
  }
  return { default: Sqlite }
})

let desktop: FakeDesktop
let userData: string
const written = vi.spyOn(process.stderr, 'write').mockReturnValue(true)
beforeEach(async () => {
  desktop = installFakeDesktop()
  desktop.app.folders = await mkdtemp(path.join(tmpdir(), 'without-sqlite-'))
  userData = desktop.app.folder('user-data')
  await mkdir(userData)
})
afterEach(() => rm(desktop.app.folders, { recursive: true }))

test('when SQLite can’t be loaded, the user is told, and an existing database is left as it is', async () => {
  await writeFile(path.join(userData, 'nuv.db'), 'years of notes')
  await writeFile(path.join(userData, 'settings.json'), JSON.stringify({ uiLanguage: 'zh' }))
  const told = vi.spyOn(desktop.dialogs, 'error')
  await startApplication(desktop)
  expect(told.mock.calls).toEqual([['无法打开本地数据', expect.stringContaining('请重新安装 Nuvra'), '确定']])
  expect(written).toHaveBeenCalledWith(expect.stringContaining(path.join(userData, 'nuv.db')))
  expect(desktop.app).toMatchObject({ quits: 1, exitCode: 1 })
  expect(await readFile(path.join(userData, 'nuv.db'), 'utf8')).toBe('years of notes')
})

test('without SQLite and without a database, the user’s data is stored in files', () => {
  const logger = { ...console, error: vi.fn() }
  const stores = createStores({ userDataFolder: userData, interfaceLanguage: () => 'en', logger })
  expect(stores.kind).toBe('files')
  expect(logger.error).toHaveBeenCalledOnce()
})
