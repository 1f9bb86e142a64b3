import fc from 'fast-check'
import { beforeEach, expect, test, vi } from 'vitest'
import { defaultSettings, type UserSettings } from '#shared/settings/schema'
import { salvageSettings, settingsFileSchema } from './settings-file'

const defaults = defaultSettings('linux')
const createdAt = '2026-01-02T03:04:05.678Z'
const term = { canonical: 'Nuvra', createdAt, updatedAt: createdAt }
const app = { id: 'a', name: 'A', identifier: 'a' }

beforeEach(() => void vi.spyOn(console, 'warn').mockReturnValue())

test.each<[Record<string, unknown>, Partial<UserSettings>, string[]?]>([
  [{ uiLanguage: 'fr' }, {}],
  [{ hotkey: 3 }, {}],
  [{ trashRetentionDays: 1000 }, {}, ['trashRetentionDays']],
  [{ storageLimitMB: '0', trashRetentionDays: 365 }, { trashRetentionDays: 365 }, ['storageLimitMB']],
  [
    { silentMode: { enabled: 'no', apps: [app, { id: 'b' }] } },
    { silentMode: { enabled: true, apps: [app] } },
  ],
  [{ dealerAdblockLists: ['easylist', 'brand-new'] }, { dealerAdblockLists: ['easylist'] }],
  [
    { dictionary: [7, { ...term, hitCount: -1 }, { ...term, canonical: 'Ada', enabled: 'yes' }] },
    { dictionary: ['Nuvra', 'Ada'].map(canonical => dictionaryEntry(canonical)) },
    ['dictionary'],
  ],
  [{ dictionary: null, lostSettings: ['storageLimitMB'] }, {}, ['storageLimitMB', 'dictionary']],
])('%j loses only its invalid values', (stored, kept, lostSettings) => {
  expect(salvageSettings({ theme: 'dark', hotkey: defaults.hotkey, ...stored }, defaults)).toEqual({
    ...defaults,
    theme: 'dark',
    ...kept,
    ...(lostSettings && { lostSettings }),
  })
})

function dictionaryEntry(canonical: string) {
  return { ...term, canonical, alias: null, enabled: true, source: 'manual' as const, hitCount: 0 }
}

test('whatever is in the file, the repaired settings are valid and stay the same when they are read again', () => {
  const stored = fc.oneof(
    fc.jsonValue(),
    fc.dictionary(fc.constantFrom(...Object.keys(defaults), 'lostSettings'), fc.jsonValue()),
    fc.record({
      dictionary: fc.array(
        fc.record({ canonical: fc.string(), hitCount: fc.jsonValue(), source: fc.jsonValue() }),
      ),
      dealerSources: fc.array(fc.record({ id: fc.constantFrom('google', 'new'), order: fc.jsonValue() })),
      homeAgentPermissions: fc.record({
        version: fc.nat(3),
        mode: fc.jsonValue(),
        toolPolicies: fc.jsonValue(),
      }),
    }),
  )
  fc.assert(
    fc.property(stored, value => {
      const salvaged = salvageSettings(value, defaults)
      expect(JSON.stringify(settingsFileSchema.parse(salvaged))).toBe(JSON.stringify(salvaged))
    }),
    {
      examples: [[JSON.parse('{ "homeAgentPermissions": { "toolPolicies": { "": "", "__proto__": 1 } } }')]],
    },
  )
})
