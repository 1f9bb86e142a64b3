import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type UserSettings, userDictionaryEntrySchema } from '#shared/settings/schema'
import type { AppSnapshot } from '#shared/snapshot/records'
import { getDemoModeStatus } from '../base/demo-state'
import type { SettingsChange } from '../base/feature'
import { type Host, initHost } from '../base/host'
import { answerPages } from '../base/requests'
import { type FakeDesktop, installFakeDesktop } from '../base/testing/fake-desktop'
import { createSettingsWriter, type SettingsWriter } from './apply'
import { settingsRequests } from './requests'
import { SettingsStore } from './settings-store'

let folder: string
let desktop: FakeDesktop
let settings: SettingsStore
let writer: SettingsWriter
const settingsChanged = vi.fn(async (_change: SettingsChange) => {})
const languageChanged = vi.fn(async () => {})
beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'settings-'))
  desktop = installFakeDesktop()
  settings = new SettingsStore({ folder, platform: 'linux', locale: () => 'en' })
  writer = createSettingsWriter({ ...desktop, settings, settingsChanged, languageChanged })
  const broadcastSnapshot = async () => ({ settings: await settings.read() }) as AppSnapshot
  initHost({ broadcastSnapshot } as Host)
  answerPages(desktop.messages, {
    requests: settingsRequests(desktop, writer, { requestAccessibility: async () => true }),
  })
})
afterEach(async () => {
  vi.clearAllMocks()
  getDemoModeStatus().revision = 0
  await rm(folder, { recursive: true })
})

async function savePageDraft(...args: [UserSettings, UserSettings?, number?]): Promise<UserSettings> {
  const { page } = desktop.windows.create({ width: 1, height: 1, page: {} })
  return ((await desktop.messages.ask('nuv:save-settings', page, ...args)) as AppSnapshot).settings
}

const term = (canonical: string) => userDictionaryEntrySchema.parse({ canonical })

test('saving the draft of a page keeps settings that were changed elsewhere meanwhile', async () => {
  const base = await settings.update(stored => ({ ...stored, dictionary: [term('old'), term('kept')] }))
  await writer.applySettings(stored => ({
    ...stored,
    theme: 'dark',
    storageLimitMB: 77,
    dictionary: [...stored.dictionary, term('synced')],
  }))
  const saved = await savePageDraft(
    { ...base, launchAtLogin: false, dictionary: base.dictionary.slice(1) },
    base,
  )
  expect(saved).toMatchObject({ theme: 'dark', storageLimitMB: 77, launchAtLogin: false })
  expect(saved.dictionary.map(({ canonical }) => canonical)).toEqual(['kept', 'synced'])
})

test('each change is completely applied before the next one, even after a failure', async () => {
  const order: unknown[] = []
  settingsChanged.mockImplementation(async ({ after }) => {
    order.push(`begin ${after.storageLimitMB}`)
    await new Promise(setImmediate)
    order.push(`end ${after.storageLimitMB}`)
  })
  const setLimit = (storageLimitMB: number) => writer.applySettings(stored => ({ ...stored, storageLimitMB }))
  const broken = writer.applySettings(() => ({ theme: 'dark', onboardingVersion: -1 }) as UserSettings)
  await Promise.all([expect(broken).rejects.toThrow(), setLimit(1), setLimit(2)])
  expect(order).toEqual(['begin 1', 'end 1', 'begin 2', 'end 2'])
})

test('only changed settings are applied', async () => {
  const setLoginItem = vi.spyOn(desktop.app, 'setLoginItem')
  await writer.applySettings(stored => ({ ...stored, theme: 'dark' }))
  expect([desktop.theme.source(), setLoginItem.mock.calls, languageChanged.mock.calls]).toEqual([
    'dark',
    [],
    [],
  ])
  await writer.applySettings(stored => ({ ...stored, uiLanguage: 'zh', launchAtLogin: false }))
  expect([setLoginItem.mock.calls, languageChanged.mock.calls]).toEqual([[[false]], [['zh']]])
})

test('settings are saved even if the desktop refuses the login item', async () => {
  vi.spyOn(console, 'warn').mockReturnValueOnce()
  vi.spyOn(desktop.app, 'setLoginItem').mockImplementation(() => {
    throw new Error('EACCES')
  })
  const base = await settings.read()
  const saved = await savePageDraft({ ...base, launchAtLogin: false, uiLanguage: 'zh' }, base)
  expect(saved.launchAtLogin).toBe(false)
  expect(languageChanged).toHaveBeenCalledWith('zh')
})

test('a change that was requested in demo mode writes nothing after demo mode has ended', async () => {
  const base = await settings.read()
  getDemoModeStatus().revision = 2
  expect((await savePageDraft({ ...base, theme: 'dark' }, base, 1)).theme).toBe(base.theme)
  expect(settingsChanged).not.toHaveBeenCalled()
})
