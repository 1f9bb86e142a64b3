import { tmpdir } from 'node:os'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { RuntimeEvent } from '#shared/runtime/events'
import type { DesktopAccess, DesktopEvents, InsertTarget } from './desktop-access'
import { noDesktop } from './no-desktop'
import { type RunningProgram, startProgram } from './program'

const editor: InsertTarget = {
  bundleId: 'editor',
  processName: 'Editor',
  isEditable: true,
  isSecureField: false,
  selectionSupported: true,
  focusToken: 'window-1',
}

let program: RunningProgram
let keys: DesktopEvents
let events: RuntimeEvent[]
const inserted: unknown[] = []
const silent: (readonly string[])[] = []

const desktop: DesktopAccess = {
  ...noDesktop('not part of this test'),
  activeTarget: async () => editor,
  setSilentApplications: async identifiers => void silent.push(identifiers),
  insert: async request => {
    inserted.push(request)
    return { ok: true, target: editor }
  },
}

beforeAll(async () => {
  events = []
  program = await startProgram({
    token: 'token',
    version: '1',
    userDataFolder: tmpdir(),
    emit: event => events.push(event),
    openDesktop: async told => {
      keys = told
      return desktop
    },
  })
})
afterAll(() => program.close())
beforeEach(() => {
  events.length = 0
})

async function ask(path: string, body?: object) {
  const response = await fetch(`http://127.0.0.1:${program.port}${path}`, {
    method: body ? 'POST' : 'GET',
    headers: { Authorization: 'Bearer token' },
    body: body && JSON.stringify(body),
  })
  return response.json()
}

test('an insert request reaches the desktop with defaults for the omitted fields', async () => {
  expect(await ask('/targets/active')).toEqual(editor)
  const reply = await ask('/insert', {
    text: 'R&D',
    focusSnapshot: 'window-1',
    sessionId: 's',
    skipRestore: true,
  })
  expect(reply).toEqual({ ok: true, target: editor })
  expect(inserted).toEqual([
    {
      text: 'R&D',
      focusSnapshot: 'window-1',
      sessionId: 's',
      preferPaste: false,
      isDictated: false,
      replaceSelection: false,
      restoreForegroundAfterInsert: false,
      skipRestore: true,
    },
  ])
  expect(await ask('/insert', { text: 5 })).toMatchObject({ code: 'invalid_request' })
})

test('hotkeys are reported as events, and the desktop learns which applications get no hotkeys', async () => {
  await ask('/silent-mode/set', { enabled: true, identifiers: ['game'] })
  await ask('/silent-mode/set', { enabled: false, identifiers: ['game'] })
  expect(silent).toEqual([['game'], []])
  keys.hotkeyPressed('dictation')
  keys.hotkeyReleased('dictation', 120, 1_000)
  expect(events).toEqual([
    { event: 'hotkey-pressed', id: 'dictation' },
    { event: 'hotkey-released', id: 'dictation', duration_ms: 120, released_at: 1_000 },
  ])
})
