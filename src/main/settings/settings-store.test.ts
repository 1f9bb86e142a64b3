import { mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { DEFAULT_SETTINGS, type UserSettings } from '#shared/settings/schema'
import { SettingsStore } from './settings-store'

let folder: string
let file: string

beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'settings-store-'))
  file = path.join(folder, 'settings.json')
})
afterEach(async () => {
  vi.restoreAllMocks()
  await rm(folder, { recursive: true })
})

function openStore(options: Partial<ConstructorParameters<typeof SettingsStore>[0]> = {}) {
  return new SettingsStore({ folder, platform: 'linux', locale: () => 'en-US', ...options })
}

const storedSettings = async () => JSON.parse(await readFile(file, 'utf8')) as UserSettings

describe('the first read of a run', () => {
  test.each([
    ['zh-CN', ['easylist-china', 'qelm-annoyance', 'easyprivacy']],
    ['en-US', ['easylist', 'easyprivacy']],
  ])('creates settings for a system in %s, and the next run leaves them alone', async (locale, lists) => {
    const settings = await openStore({ locale: () => locale }).read()
    expect(settings).toMatchObject({ hotkey: 'CommandOrControl+Shift+Space', dealerAdblockLists: lists })
    expect(Object.keys(await storedSettings())).toEqual(Object.keys(DEFAULT_SETTINGS))
    const { mtimeMs, ino } = await stat(file)
    expect(await openStore({ locale: () => 'zh' }).read()).toEqual(settings)
    expect(await stat(file)).toMatchObject({ mtimeMs, ino })
  })

  test('brings stored settings up to date', async () => {
    await writeFile(
      file,
      JSON.stringify({ outputMode: 'verbatim', dealerSources: [], capsuleHotkey: 'Left' }),
    )
    const settings = await openStore().read()
    expect(settings).toMatchObject({ outputMode: 'structure', noteActionHotkey: '' })
    expect(settings.dealerSources).toEqual(DEFAULT_SETTINGS.dealerSources)
    expect(await storedSettings()).toEqual(settings)
  })

  test('replaces Shift alone as a hotkey if the desktop hides what is typed', async () => {
    await writeFile(file, JSON.stringify({ hotkey: 'LeftShift', hotkeySecondary: 'RightControl' }))
    const suited = {
      hotkey: 'CommandOrControl+Shift+Space',
      hotkeySecondary: 'RightControl',
      capsuleHotkey: 'CommandOrControl+Alt+Space',
    }
    expect(await openStore({ hidesTyping: () => true }).read()).toMatchObject(suited)
    expect(await openStore().read()).toMatchObject(suited)
  })

  test('returns the settings even if the disk is full, and the next change writes them', async () => {
    vi.spyOn(console, 'warn').mockReturnValue()
    await writeFile(file, '{"theme":"dark","outputMode":"verbatim"}')
    let diskIsFull = true
    const writeUnlessFull = (...parameters: Parameters<typeof writeFile>) =>
      diskIsFull ? Promise.reject(new Error('ENOSPC')) : writeFile(...parameters)
    const store = openStore({ files: { writeFile: writeUnlessFull } })
    expect(await store.read()).toMatchObject({ theme: 'dark', outputMode: 'structure' })
    expect(await storedSettings()).toEqual({ theme: 'dark', outputMode: 'verbatim' })
    diskIsFull = false
    await store.update(current => ({ ...current, hudTheme: 'winter-frost' }))
    expect(await storedSettings()).toMatchObject({ theme: 'dark', hudTheme: 'winter-frost' })
  })
})

test('if the settings file was lost, its defaults do not count as chosen, but at a first start they do', async () => {
  expect(await openStore({ hasRunBefore: () => false }).readUnlessLost('trashRetentionDays')).toBe(30)
  await rm(file)
  expect(await openStore({ hasRunBefore: () => true }).readUnlessLost('trashRetentionDays')).toBeNull()
  expect(await openStore({ hasRunBefore: () => true }).readUnlessLost('storageLimitMB')).toBeNull()
})

test('after damaged settings, only those that the user has changed since count as chosen, even at later starts', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  await writeFile(file, '{"storageLimitMB":0')
  const store = openStore()
  expect(await store.readUnlessLost('storageLimitMB')).toBeNull()
  await store.update(current => ({ ...current, storageLimitMB: 500 }))
  expect(await store.readUnlessLost('storageLimitMB')).toBe(500)

  const nextStart = openStore()
  expect(await nextStart.readUnlessLost('storageLimitMB')).toBe(500)
  expect(await nextStart.readUnlessLost('trashRetentionDays')).toBeNull()
  for (const trashRetentionDays of [31, 30]) {
    await nextStart.update(current => ({ ...current, trashRetentionDays }))
  }
  expect(await openStore().readUnlessLost('trashRetentionDays')).toBe(30)
})

describe('changes', () => {
  test('that are made at the same time are all applied, apart from one that fails', async () => {
    const store = openStore()
    const add = (extension: string) =>
      store.update(current => ({
        ...current,
        attachmentBlockedExtensions: [...current.attachmentBlockedExtensions, extension],
      }))
    const first = add('.one')
    const refused = store.update(current => ({ ...current, trashRetentionDays: 1 }))
    const last = add('.two')
    await expect(refused).rejects.toThrow('trashRetentionDays')
    await first
    expect((await last).attachmentBlockedExtensions.slice(-2)).toEqual(['.one', '.two'])
    expect(await storedSettings()).toEqual(await store.read())
  })

  test('that return nothing write nothing, and callers cannot change the stored settings', async () => {
    const store = openStore()
    const settings = await store.read()
    const { ino } = await stat(file)
    const unchanged = await store.update(current => {
      current.autoSend.apps.push({ id: 'a', name: 'A', identifier: 'a' })
      return null
    })
    unchanged.autoSend.enabled = true
    expect(await store.read()).toEqual(settings)
    expect((await stat(file)).ino).toBe(ino)
  })

  test('take effect before the disk has written them', async () => {
    await openStore().read()
    let finishWriting = () => {}
    const written = new Promise<void>(resolve => {
      finishWriting = resolve
    })
    const store = openStore({ files: { rename: () => written } })
    const changes = [
      store.update(current => ({ ...current, theme: 'dark' })),
      store.update(async current => ({ ...current, hudTheme: 'winter-frost' })),
    ]
    expect(await store.read()).toMatchObject({ theme: 'dark', hudTheme: 'winter-frost' })
    finishWriting()
    await Promise.all(changes)
  })

  test('are undone if they cannot be written', async () => {
    const store = openStore({
      hasRunBefore: () => true,
      files: { writeFile: () => Promise.reject(new Error('full')) },
    })
    const before = await store.read()
    const changes = [500, 600].map(storageLimitMB =>
      store.update(current => ({ ...current, storageLimitMB })),
    )
    expect(await Promise.allSettled(changes)).toMatchObject([{ status: 'rejected' }, { status: 'rejected' }])
    expect(await store.read()).toEqual(before)
    // The restored storage limit is a default that the user never chose, so nothing may be deleted for it.
    expect(await store.readUnlessLost('storageLimitMB')).toBeNull()
  })

  test('are all in the file after a flush', async () => {
    const store = openStore()
    void store.update(current => ({ ...current, theme: 'dark' }))
    void store.update(async current => ({ ...current, hudTheme: 'winter-frost' }))
    await store.flush()
    expect(await storedSettings()).toMatchObject({ theme: 'dark', hudTheme: 'winter-frost' })
  })
})

describe('demo mode', () => {
  test('changes only its own settings', async () => {
    const store = openStore()
    const settings = await store.read()
    const install = vi.fn()
    await store.setMemoryOverlay({ ...settings, theme: 'dark' }, install)
    expect(await store.update(current => ({ ...current, installId: 'demo' }))).toMatchObject({
      theme: 'dark',
      installId: 'demo',
    })
    expect(await store.readForDemoMode()).toMatchObject({ installId: 'demo' })
    expect(await storedSettings()).toEqual(settings)
    await store.setMemoryOverlay(null, install)
    expect(await store.read()).toEqual(settings)
    expect(install).toHaveBeenCalledTimes(2)
  })

  test('does not start with invalid settings', async () => {
    const store = openStore()
    const install = vi.fn()
    const overlay = { ...(await store.read()), attachmentMaxMB: 0 }
    await expect(store.setMemoryOverlay(overlay, install)).rejects.toThrow('attachmentMaxMB')
    expect(install).not.toHaveBeenCalled()
  })

  test('reads a broken file as the defaults, and leaves its repair to the next normal read', async () => {
    const store = openStore()
    await writeFile(file, '{')
    expect(await store.readForDemoMode()).toMatchObject({ dealerAdblockListsInitialized: true })
    expect(await readdir(folder)).toEqual(['settings.json'])
    await store.read()
    expect(await readdir(folder)).toEqual(['settings.json', expect.stringContaining('settings.json.broken-')])
  })
})
