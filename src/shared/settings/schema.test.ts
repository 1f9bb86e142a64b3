/*
 * Tests how stored settings are read: which values are filled in, converted or replaced by a
 * fallback, and which make the whole parse fail. Expected results are given as differences from
 * `DEFAULT_SETTINGS`. Accepted settings are parsed a second time as well, since reading its own
 * output must change nothing.
 */
import { describe, expect, test } from 'vitest'
import { DEFAULT_SETTINGS, defaultSettings, type UserSettings, userSettingsSchema } from './schema'

const read = (stored: unknown) => userSettingsSchema.parse(stored)

describe('the settings schema', () => {
  test('fills an empty record with defaults, and doesn’t change a parsed one', () => {
    // Fails whenever a setting is added or removed, so this number has to change together with the
    // schema.
    expect(Object.keys(DEFAULT_SETTINGS)).toHaveLength(57)
    expect(DEFAULT_SETTINGS.hotkey).toBe('Fn')
    for (const platform of ['darwin', 'linux', 'win32']) {
      const settings = defaultSettings(platform)
      expect(settings.hotkey).toBe(platform === 'darwin' ? 'Fn' : 'CommandOrControl+Shift+Space')
      // Compares JSON texts because `toEqual` ignores the order of keys, which matters for the
      // settings file.
      expect(JSON.stringify(read(settings))).toBe(JSON.stringify(settings))
    }
  })

  // `{}` on the right means that the result equals the defaults. "Down" in `translateActionHotkey`
  // becomes "Up", the default already, while "F6" beside `agentActionHotkey` isn't read at all.
  // With "Up" taken by the capsule, translation stays on "Down" and displaces the default hotkey
  // for writing.
  test.each<[Record<string, unknown>, Partial<UserSettings>]>([
    [{ asrSceneId: 'Medical' }, { asrSceneId: null }],
    [{ asrSceneId: 'm' }, { asrSceneId: null }],
    [{ asrSceneId: 'medical_2' }, { asrSceneId: 'medical_2' }],
    [{ theme: 'pink', hudTheme: 3, nuvPersona: 'cat' }, {}],
    [{ speechLanguage: 'zh-Hans', translationTargetLanguage: 'zh', punctuationMode: null }, {}],
    [{ phoneMic: { enabled: true, inputSource: '?' } }, { phoneMic: { enabled: true, inputSource: 'auto' } }],
    [{ storageLimitMB: -0.5, unknownKey: 1 }, { storageLimitMB: -0.5 }],
    [{ autoSendAfterDictation: true }, { autoSend: { enabled: true, apps: [] } }],
    [{ autoSendAfterDictation: true, autoSend: {} }, {}],
    [{ capsuleHotkey: 'Left' }, { capsuleHotkey: 'Left', noteActionHotkey: '' }],
    [{ agentActionHotkey: null, translationActionHotkey: 'Down' }, {}],
    [
      { agentActionHotkey: '', translationActionHotkey: 'Down', capsuleHotkey: 'Up' },
      { translationActionHotkey: 'Down', capsuleHotkey: 'Up', writeActionHotkey: '' },
    ],
    [{ agentActionHotkey: '', translateActionHotkey: 'F6' }, {}],
    [{ translateActionHotkey: 'Down' }, {}],
    [{ translateActionHotkey: 'F6' }, { translationActionHotkey: 'F6' }],
    [
      { homeAgentPermissions: { version: 1, mode: 'auto', toolPolicies: { shell: 'deny' } } },
      { homeAgentPermissions: { version: 2, mode: 'approval', toolPolicies: { shell: 'deny' } } },
    ],
    [{ homeAgentPermissions: { mode: 'full_auto' } }, {}],
  ])('%j reads as the defaults with %j', (stored, changed) => {
    const settings = read(stored)
    expect(settings).toEqual({ ...DEFAULT_SETTINGS, ...changed })
    expect(JSON.stringify(read(settings))).toBe(JSON.stringify(settings))
  })

  // A default fills only a missing key, so a wrong value in a field without `.catch` refuses all
  // settings. `theme: 3` fails although "pink" is read as "light", because the value must be a
  // string before the fallback applies.
  test.each([
    null,
    [],
    { theme: 3 },
    { fillerFilter: 'yes' },
    { trashRetentionDays: 366 },
    { attachmentMaxMB: 0 },
    { onboardingVersion: 1.5 },
    { uiLanguage: 'fr' },
    { dictionary: null },
    { dictionary: [{ canonical: 'a', hitCount: -1 }] },
    { homeAgentPermissions: { version: 2, mode: 'full_auto' } },
    { homeAgentPermissions: { version: 1, mode: 'yolo' } },
    { homeAgentPermissions: { version: 1 } },
  ])('%j is refused', stored => expect(userSettingsSchema.safeParse(stored).success).toBe(false))
})

test('the dictionary keeps the first entry of each term, whatever form it was stored in', () => {
  const createdAt = '2026-01-02T03:04:05.678Z'
  const kept = { enabled: false, createdAt, updatedAt: createdAt, hitCount: 4 }
  const { dictionary } = read({
    dictionary: [
      ' Nuvra ',
      'NUVRA',
      'kay eight＝>  K8s => cluster',
      '=>',
      { canonical: ' Émile ', source: 'manual', alias: 'x', learnedFrom: 'y', ...kept },
      { canonical: 'émile' },
      { canonical: 'Lena', source: 'learned' },
      { canonical: 3 },
      null,
    ],
  })
  // Three of nine items remain: "NUVRA" and "émile" repeat earlier terms in another case, and the
  // others dropped are learned or have no usable term. The text with two arrows is split at the
  // first one.
  expect(dictionary.map(entry => entry.canonical)).toEqual(['Nuvra', 'K8s => cluster', 'Émile'])
  expect(dictionary[0]).toMatchObject({ alias: null, source: 'manual', enabled: true, hitCount: 0 })
  expect(dictionary[2]).toEqual({ canonical: 'Émile', source: 'manual', alias: null, ...kept })
})
