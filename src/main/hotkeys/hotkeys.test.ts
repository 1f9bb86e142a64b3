import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { AnnouncedHotkey } from '#shared/runtime/requests'
import { DEFAULT_SETTINGS, type UserSettings } from '#shared/settings/schema'
import { developerSessionId } from '../base/developer-session'
import { type Host, initHost } from '../base/host'
import { mainState } from '../base/state'
import { type FakeDesktop, installFakeDesktop } from '../base/testing/fake-desktop'
import { sampleDictation, sampleSnapshot, sampleSession as session } from '../base/testing/sample-snapshot'
import { RuntimeClient } from '../runtime/client'
import { FakeProgram } from '../runtime/testing/fake-program'
import { createHotkeys } from '.'
import { hotkeysToAnnounce } from './announcement'

const broadcastSnapshot = vi.fn(async () => {})
const settings: UserSettings = {
  ...DEFAULT_SETTINGS,
  hotkey: 'CommandOrControl+Shift+Space',
  hotkeySecondary: 'F5',
  capsuleHotkey: 'RightShift',
  noteActionHotkey: 'Left',
  translationActionHotkey: 'Up',
  dealerActionHotkey: 'Right',
  writeActionHotkey: 'Down',
}

/** Fake runtime program that stores hotkeys by their id, and refuses some. */
class KeyProgram extends FakeProgram {
  readonly keys = new Map<string, string>()
  readonly refused = new Set<string>()
  registrations = 0
  /** Functions to call while the hotkey with this id is being registered. */
  meanwhile: Record<string, () => void> = {}

  constructor() {
    super({
      '/hotkeys/register': ({ id, accelerator }: { id: string; accelerator: string }) => {
        this.registrations += 1
        this.meanwhile[id]?.()
        if (this.refused.has(accelerator)) return { ok: false, error: 'other', message: 'taken' }
        this.keys.set(id, accelerator)
        return { ok: true, id, accelerator }
      },
      '/hotkeys/unregister': ({ id }: { id: string }) => ({ ok: true, removed: this.keys.delete(id) }),
    })
  }
}

let desktop: FakeDesktop
let program: KeyProgram
let runtime: RuntimeClient
let hotkeys: ReturnType<typeof createHotkeys>
const deeds = {
  startSession: vi.fn(async () => {}),
  stopSession: vi.fn(async () => null),
  cancelSession: vi.fn(async () => {}),
  toggleCapsuleByHotkey: vi.fn(),
}
/** Returns what hotkeys have triggered since the last check, such as `startSession`. */
const done = () => {
  const names = Object.entries(deeds).flatMap(([name, deed]) => deed.mock.calls.map(() => name))
  vi.clearAllMocks()
  return names
}

beforeEach(() => {
  vi.clearAllMocks()
  for (const level of ['info', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  desktop = installFakeDesktop()
  broadcastSnapshot.mockClear()
  initHost({ ...deeds, broadcastSessionSnapshot() {}, broadcastSnapshot } as unknown as Host)
  program = new KeyProgram()
  runtime = new RuntimeClient(() => program)
  const store = { read: async () => settings }
  hotkeys = createHotkeys({ ...deeds, runtime, settings: store })
  hotkeys.feature.start!()
})
afterEach(() => vi.restoreAllMocks())

const press = (id: string) => runtime.emit('hotkey-pressed', { id })
const click = (id: string, durationMs = 90) => {
  press(id)
  runtime.emit('hotkey-released', { id, durationMs, releasedAt: 7 })
}

describe('a click on the dictation key', () => {
  test.each<[string, () => void, string[]]>([
    ['starts', () => {}, ['startSession']],
    [
      'stops a recording',
      () => Object.assign(mainState, { dictation: sampleDictation(), activeSession: session() }),
      ['stopSession'],
    ],
    [
      'gives up while the text is being made',
      () => {
        mainState.dictation = sampleDictation('stopping')
        mainState.activeSession = session({ state: 'transcribing' })
      },
      ['cancelSession'],
    ],
    [
      'gives nothing up that is on its way to the application',
      () => {
        mainState.dictation = sampleDictation('stopping')
        mainState.activeSession = session({ state: 'inserting' })
      },
      [],
    ],
    [
      'that wants the text gives nothing up when the recording has just ended by itself',
      () => {
        mainState.dictation = Object.assign(sampleDictation('stopping'), { wasStoppedAutomatically: true })
        mainState.activeSession = session({ state: 'transcribing' })
      },
      [],
    ],
    [
      'begins anew as soon as the last one was given up',
      () => Object.assign(mainState, { dictation: sampleDictation('cancelling'), activeSession: session() }),
      ['startSession'],
    ],
    [
      'begins anew after a lost connection',
      () => {
        mainState.dictation = sampleDictation()
        mainState.activeSession = session({ state: 'idle-recovered' })
      },
      ['startSession'],
    ],
    [
      'begins anew while the last one still shows that it has failed',
      () => {
        mainState.dictation = sampleDictation('stopping')
        mainState.activeSession = session({ state: 'error' })
      },
      ['startSession'],
    ],
    [
      'takes the place of a dictation that is only shown to developers',
      () => {
        mainState.activeSession = session({ sessionId: developerSessionId('hud'), state: 'starting' })
      },
      ['startSession'],
    ],
  ])('%s', (_, arrange, expected) => {
    arrange()
    click('dictation-alt')
    expect(done()).toEqual(expected)
  })

  test('during a start ends that dictation with the action that was chosen last', () => {
    mainState.dictation = sampleDictation()
    mainState.pendingHudSession = session({ state: 'starting' })
    press('action-translate/v2')
    expect(mainState.pendingHudSession.action).toBe('translate')
    click('dictation')
    expect(done()).toEqual(['stopSession', 'stopSession'])
  })

  test('that lasts too long counts as a hold and only shows a hint', async () => {
    await hotkeys.feature.runtimeReady!()
    click('dictation', 400)
    expect(done()).toEqual([])
    expect(mainState.hudNotice).toMatchObject({ kind: 'info', presentation: 'hud' })
    expect(mainState.hudNotice?.message).toContain('Ctrl+Shift+Space')
    click('capsule', 400)
    expect(mainState.hudNotice?.presentation).toBe('global-notice')
    click('capsule')
    expect(done()).toEqual(['toggleCapsuleByHotkey'])
  })
})

test('action keys end a recording at once and do nothing afterwards', () => {
  mainState.dictation = sampleDictation()
  mainState.activeSession = session({ state: 'recording' })
  press('action-note')
  press('action-dealer')
  expect(mainState.activeSession.action).toBe('dealer')
  expect(done()).toEqual(['stopSession', 'stopSession'])
  mainState.activeSession = session({ state: 'transcribing', action: 'insert' })
  press('action-note')
  expect(mainState.activeSession.action).toBe('insert')
  expect(done()).toEqual([])
})

describe('the registration of hotkeys', () => {
  test('first gives the desktop all keys with their purposes, so that it can ask the user once', async () => {
    await hotkeys.feature.runtimeReady!()
    const [announcement] = program.asked.filter(({ path }) => path.startsWith('/hotkeys/'))
    const { hotkeys: announced } = announcement!.body as { hotkeys: AnnouncedHotkey[] }
    expect(announced.map(({ id, isPassing }) => [id, isPassing])).toEqual([
      ['dictation', false],
      ['dictation-alt', false],
      ['capsule', false],
      ['action-note', true],
      ['action-translate', true],
      ['action-dealer', true],
      ['action-write', true],
      ['cancel', true],
    ])
    const settingsIn = (uiLanguage: UserSettings['uiLanguage']) => ({ ...settings, uiLanguage })
    const purposes = (['zh', 'en'] as const).map(
      each => hotkeysToAnnounce(settingsIn(each), true)[2]!.purpose,
    )
    expect(purposes).toEqual(['打开快速笔记', 'Open quick notes'])
  })

  test('gives a key to the first of two hotkeys that want it, and reports a key that was refused', async () => {
    program.refused.add('RightShift')
    const twice = { ...settings, hotkeySecondary: settings.hotkey }
    await hotkeys.feature.settingsChanged!({ before: settings, after: twice, skipDictionarySync: false })
    expect([...program.keys]).toEqual([['dictation', settings.hotkey]])
    expect(program.asked.find(({ path }) => path === '/hotkeys/register')?.body).toMatchObject({
      swallow: true,
    })
    expect(mainState.hotkeyError).toMatchObject({ vars: { key: 'Right Shift', message: 'taken' } })
    expect(broadcastSnapshot).toHaveBeenCalledOnce()
  })

  test('reports an invalid action hotkey before a dictation needs it', async () => {
    const after = { ...settings, noteActionHotkey: 'Insert' }
    await hotkeys.feature.settingsChanged!({ before: settings, after, skipDictionarySync: false })
    expect(mainState.hotkeyError).toMatchObject({ vars: { key: 'Insert' } })
  })

  test('tells the user what to do if the desktop hides the keys pressed in some applications', async () => {
    desktop.permissions.missingForAccessibility = () => 'newer-gnome'
    hotkeys.feature.afterWindows!()
    expect(mainState.hudNotice?.message).toContain('GNOME on Xorg')
    await hotkeys.feature.runtimeReady!()
    expect(program.keys.get('dictation')).toBe(settings.hotkey)
    expect(mainState.hotkeyError?.source).toContain('GNOME on Xorg')
  })

  test('ends with the newest settings, however many changes come at once', async () => {
    const change = (hotkey: string) =>
      hotkeys.feature.settingsChanged!({
        before: settings,
        after: { ...settings, hotkey },
        skipDictionarySync: false,
      })
    await Promise.all(['F1', 'F2', 'F3', 'F4'].map(change))
    expect(program.keys.get('dictation')).toBe('F4')
    expect(mainState.registeredDictationHotkey).toBe('F4')
    expect(program.registrations).toBe(6)
  })
})

/** Changes the state, and sends the snapshot that follows every change of the session. */
const follow = (state: Partial<typeof mainState>, chosen = settings) => {
  Object.assign(mainState, state)
  hotkeys.feature.snapshotSent!(sampleSnapshot({ settings: chosen }))
}

describe('the action hotkeys', () => {
  const arrows = () => [...program.keys.keys()].filter(id => id.startsWith('action-'))
  const dictate = (chosen?: UserSettings) =>
    follow({ dictation: sampleDictation(), activeSession: session({ state: 'starting' }) }, chosen)
  const end = () => follow({ activeSession: null })
  beforeEach(() => hotkeys.feature.runtimeReady!())
  afterEach(end)

  test('are registered during a dictation and released afterwards', async () => {
    program.refused.add('Fn+Left')
    dictate()
    dictate()
    await vi.waitFor(() => expect(arrows()).toContain('action-write/v3'))
    expect(arrows()).toEqual(expect.arrayContaining(['action-note', 'action-note/v2', 'action-write']))
    expect(mainState.hotkeyError).toBeNull()
    end()
    await vi.waitFor(() => expect(arrows()).toEqual([]))
  })

  test('are released also when the dictation ends while they are being registered', async () => {
    const [taken, takenAfterwards] = [vi.fn(end), vi.fn()]
    Object.assign(program.meanwhile, { 'action-translate': taken, 'action-write': takenAfterwards })
    dictate()
    await vi.waitFor(() => expect(taken).toHaveBeenCalled())
    await vi.waitFor(() => expect(arrows()).toEqual([]))
    expect(takenAfterwards).not.toHaveBeenCalled()
  })

  test('are registered again for a dictation that begins before they are released', async () => {
    dictate()
    await vi.waitFor(() => expect(arrows()).toContain('action-write/v3'))
    const [all, registrations] = [arrows(), program.registrations]
    end()
    dictate()
    await vi.waitFor(() => expect(program.registrations).toBe(registrations + all.length))
    expect(arrows()).toEqual(all)
  })

  test('are registered later if none could be registered at first', async () => {
    const hasNone = {
      ...settings,
      translationActionHotkey: '',
      dealerActionHotkey: '',
      writeActionHotkey: '',
    }
    const variants = ['Left', 'Fn+Left', 'CommandOrControl+Shift+Left', 'CommandOrControl+Shift+Fn+Left']
    for (const accelerator of variants) program.refused.add(accelerator)
    dictate(hasNone)
    await vi.waitFor(() => expect(program.registrations).toBeGreaterThanOrEqual(3 + variants.length))
    expect(arrows()).toEqual([])
    program.refused.clear()
    await vi.waitFor(() => {
      dictate(hasNone)
      expect(arrows()).toHaveLength(4)
    })
  })
})

describe('Escape', () => {
  test('is registered with the runtime program where the desktop layer receives no keys', async () => {
    desktop.shortcuts.register = () => false
    follow({ activeSession: session({ state: 'recording' }) })
    await vi.waitFor(() => expect(program.keys.get('cancel')).toBe('Escape'))
    press('cancel')
    expect(done()).toEqual(['cancelSession'])
    follow({ activeSession: null })
    await vi.waitFor(() => expect(program.keys.has('cancel')).toBe(false))
  })

  test('cancels a dictation with any modifier, even while its text is being polished', () => {
    follow({ pendingHudSession: session({ state: 'starting' }) })
    expect(desktop.registeredShortcuts.size).toBe(8)
    follow({ pendingHudSession: null, activeSession: session({ state: 'correcting' }) })
    desktop.registeredShortcuts.get('Alt+Escape')!()
    expect(done()).toEqual(['cancelSession'])
  })

  test('cancels work that the HUD shows, and only as long as the HUD shows it', () => {
    const notice = { kind: 'info', message: 'Searching…', presentation: 'global-notice' } as const
    const giveUp = vi.fn()
    follow({ hudNotice: notice, noticedWork: { notice, giveUp } })
    desktop.registeredShortcuts.get('Escape')!()
    expect([giveUp.mock.calls.length, done()]).toEqual([1, []])
    follow({ hudNotice: null })
    expect(desktop.registeredShortcuts.size).toBe(0)
  })

  test('is not used for cancelling if the user has chosen it as a hotkey', async () => {
    const chosen = { ...settings, noteActionHotkey: 'Escape' }
    const dictation = { dictation: sampleDictation(), activeSession: session({ state: 'recording' }) }
    follow(dictation, chosen)
    expect(desktop.registeredShortcuts.size).toBe(7)
    expect(desktop.registeredShortcuts.has('Escape')).toBe(false)

    follow({ dictation: null, activeSession: null }, chosen)
    desktop.shortcuts.register = () => false
    follow(dictation, chosen)
    await vi.waitFor(() => expect(program.keys.get('action-note')).toBe('Escape'))
    expect(program.keys.has('cancel')).toBe(false)
  })

  test.each<[string, Partial<typeof mainState>]>([
    ['is over', { activeSession: null }],
    ['is being given up', { dictation: sampleDictation('cancelling') }],
    ['was interrupted', { activeSession: session({ state: 'idle-recovered' }) }],
    ['has failed', { activeSession: session({ state: 'error' }) }],
  ])(
    'is released when the dictation %s, and stays so when the other hotkeys are registered again',
    async (_, end) => {
      follow({ activeSession: session({ state: 'recording' }) })
      follow(end)
      expect(desktop.registeredShortcuts.size).toBe(0)
      await hotkeys.feature.runtimeReady!()
      expect(desktop.registeredShortcuts.size).toBe(0)
    },
  )
})
