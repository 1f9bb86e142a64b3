/*
 * Drives `HotkeyRecording` without a page. The fake api and the fake owner append to one list, so
 * a test can check what happened and in which order. A test begins a recording, feeds it key
 * events or, on macOS, reports of the runtime program, and compares the list.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { HotkeyRecording, type RecordingOwner } from './hotkey-recording'

/** Opens a recorder with functions to press keys. `events` lists in order what it requests and reports. */
function openRecorder({
  isMac = false,
  scope = 'global' as RecordingOwner['scope'],
  isConfirmed = true,
  isFree = true,
  isAskedByDesktop = false,
} = {}) {
  const events: string[] = []
  const ask =
    <Answer>(name: string, answer?: Answer) =>
    async () => {
      // Logged at the call, not when the promise settles, so the list shows the order of the
      // requests.
      events.push(name)
      return answer as Answer
    }
  // Only `startHotkeyRecording` is a mock function, so that a test can replace its answer once.
  const api = {
    suspendHotkey: ask<void>('suspend'),
    resumeHotkey: ask<void>('resume'),
    startHotkeyRecording: vi.fn(ask('start', { started: true, error: null } as const)),
    stopHotkeyRecording: ask<void>('stop'),
    confirmDangerousHotkey: ask('confirm', { confirmed: isConfirmed }),
    requestAccessibility: ask('accessibility', { granted: true }),
  }
  const owner: RecordingOwner = {
    scope,
    isAskedByDesktop,
    mayHave: () => isFree,
    accept: async accelerator => events.push(`accept ${accelerator}`),
    refuse: accelerator => events.push(`refuse ${accelerator}`),
    showRecording() {},
    finished: () => events.push('finished'),
  }
  // The key at `Slash` prints `-` here, which lets a test tell the printed sign from the place of
  // the key.
  const germanKeys = async () => new Map([['Slash', '-']])
  const recording = new HotkeyRecording(api as never, isMac, owner, germanKeys)
  const modifiers = { ctrlKey: false, altKey: false, shiftKey: false, metaKey: false }
  return {
    api,
    recording,
    events,
    // `key` defaults to `code`, which suits keys such as `F9`. Held modifiers must be passed with
    // each press, since an earlier press of Control doesn't set `ctrlKey`.
    down: (code: string, key = code, held: Partial<typeof modifiers> = {}) =>
      recording.keyDown({ code, key, repeat: false, ...modifiers, ...held }),
    up: (code: string) => recording.keyUp({ code }),
    /** Waits for the end of the recording, and returns the events that differ between recordings. */
    async outcome() {
      // Offering a hotkey is asynchronous and `keyDown` doesn't return its promise, so the request
      // to resume serves as the sign that the recording is over.
      await vi.waitFor(() => expect(events).toContain('resume'))
      return events.filter(event => !['suspend', 'resume', 'finished'].includes(event))
    },
  }
}

type Recorder = ReturnType<typeof openRecorder>

beforeEach(() => void vi.spyOn(console, 'error').mockReturnValue())

test.each<[string, (keys: Recorder) => void, string[]]>([
  [
    'the right Shift key alone',
    ({ down, up }) => {
      down('ShiftRight', 'Shift', { shiftKey: true })
      up('ShiftRight')
    },
    ['accept RightShift', 'accessibility'],
  ],
  [
    'a combination, but none of the modifiers that were held for it',
    ({ down, up }) => {
      // Two modifiers pressed together count as no single key, so releasing them offers nothing
      // and the recording goes on to the combination.
      down('ShiftLeft', 'Shift', { shiftKey: true })
      down('ShiftRight', 'Shift', { shiftKey: true })
      up('ShiftRight')
      up('ShiftLeft')
      down('ControlLeft', 'Control', { ctrlKey: true })
      down('KeyK', 'k', { ctrlKey: true, altKey: true })
    },
    ['accept CommandOrControl+Alt+K'],
  ],
  ['a function key', ({ down }) => down('F9'), ['accept F9']],
  ['Escape, once the user agrees', ({ down }) => down('Escape'), ['confirm', 'accept Escape']],
  ['an arrow by its short name', ({ down }) => down('ArrowUp'), ['confirm', 'accept Up']],
  [
    'the letter that is printed on the key',
    ({ down }) => down('KeyQ', 'A', { altKey: true }),
    ['accept Alt+A'],
  ],
  [
    'the place of a letter that no hotkey knows',
    ({ down }) => down('KeyK', 'л', { altKey: true }),
    ['accept Alt+K'],
  ],
  [
    'the sign that a key writes without Shift',
    ({ down }) => down('Slash', '_', { ctrlKey: true, shiftKey: true }),
    ['accept CommandOrControl+Shift+-'],
  ],
  [
    'no Windows key',
    ({ down }) => {
      // This press already refuses and cancels, so the `K` that follows is ignored.
      down('MetaLeft', 'Meta', { metaKey: true })
      down('KeyK', 'k')
    },
    ['refuse Win'],
  ],
  [
    'what other applications need, once the user agrees',
    ({ down }) => down('KeyC', 'c', { ctrlKey: true }),
    ['confirm', 'accept CommandOrControl+C'],
  ],
])('records %s', async (_, press, outcome) => {
  const recorder = openRecorder()
  await recorder.recording.begin()
  press(recorder)
  expect(await recorder.outcome()).toEqual(outcome)
})

test('the old hotkey stays when the user doesn’t agree to a dangerous one', async () => {
  const { recording, down, outcome } = openRecorder({ isConfirmed: false })
  await recording.begin()
  down('KeyC', 'c', { ctrlKey: true })
  // The recorder is already in the phase `confirming`, in which losing the focus cancels nothing.
  // The list therefore ends with the question and has no `accept`.
  recording.leave()
  expect(await outcome()).toEqual(['confirm'])
})

test('an action can have a key that is used for typing, but Escape, which cancels a dictation, only after a confirmation', async () => {
  for (const [key, outcome] of [
    ['Space', ['accept Space']],
    ['Escape', ['confirm', 'accept Escape']],
  ] as const) {
    const action = openRecorder({ scope: 'session-action' })
    await action.recording.begin()
    action.down(key)
    expect(await action.outcome()).toEqual(outcome)
  }
})

test('the user isn’t asked to confirm a hotkey that can’t be used anyway', async () => {
  const { recording, down, outcome } = openRecorder({ isFree: false })
  await recording.begin()
  down('KeyC', 'c', { ctrlKey: true })
  // `mayHave` is asked before the confirmation, and its refusal ends the recording with neither
  // `confirm` nor `accept`.
  expect(await outcome()).toEqual([])
})

test('the registered hotkeys work again when the new one is saved, unless another recording has begun', async () => {
  const first = openRecorder()
  const second = openRecorder()
  await first.recording.begin()
  first.down('F8')
  // Begins while the first recorder is still storing `F8`. The first then finishes without
  // `resume`, which would otherwise wake the hotkeys during the second recording.
  await second.recording.begin()
  await vi.waitFor(() => expect(first.events).toEqual(['suspend', 'accept F8', 'finished']))
  second.recording.leave()
  // Leaving cancels the recording, which resumes the hotkeys but doesn't report `finished`.
  await vi.waitFor(() => expect(second.events).toEqual(['suspend', 'resume']))
})

test('on macOS a single key is recorded when it is released, or after it was held for long', async () => {
  vi.useFakeTimers()
  const { recording, events } = openRecorder({ isMac: true })
  await recording.begin()
  recording.keyRecorded({ key: 'RightOption', phase: 'pressed' })
  // Ignored because a single key is held. After 300 of the 700 ms nothing has been offered yet.
  recording.leave()
  await vi.advanceTimersByTimeAsync(300)
  expect(events).toEqual(['start'])
  recording.keyRecorded({ key: 'RightOption', phase: 'released' })
  // Lets pending promises run without moving the clock.
  await vi.advanceTimersByTimeAsync(0)
  expect(events.slice(1)).toEqual(['accept RightOption', 'accessibility', 'stop', 'resume', 'finished'])

  // Emptied in place, because the fakes keep appending to this same array.
  events.length = 0
  await recording.begin()
  recording.keyRecorded({ key: 'Fn', phase: 'pressed' })
  await vi.advanceTimersByTimeAsync(700)
  // The timer has already offered `Fn` after 700 ms and the held key is forgotten, so the release
  // must not offer it a second time.
  recording.keyRecorded({ key: 'Fn', phase: 'released' })
  expect(events.filter(event => event.startsWith('accept'))).toEqual(['accept Fn'])
  vi.useRealTimers()
})

test('keys that macOS reserves are refused, but for an action Fn+Up counts as the arrow key', async () => {
  const global = openRecorder({ isMac: true })
  await global.recording.begin()
  global.recording.keyRecorded({ accelerator: 'Fn+Up' })
  expect(await global.outcome()).toEqual(['start', 'refuse Fn+Up', 'stop'])

  const action = openRecorder({ isMac: true, scope: 'session-action' })
  await action.recording.begin()
  // For an action, `Fn+Up` becomes `Up` before the check for reserved keys, so it is accepted.
  action.recording.keyRecorded({ accelerator: 'Fn+Up' })
  expect(await action.outcome()).toEqual(['start', 'accept Up', 'stop'])
})

test('the recording ends when the runtime program can’t report the keys', async () => {
  const { api, recording, outcome } = openRecorder({ isMac: true })
  api.startHotkeyRecording.mockResolvedValueOnce({ started: false, error: 'not ready' } as never)
  await recording.begin()
  // The replaced answer doesn't log `start`, so only the `stop` of the cancelled recording is
  // left.
  expect(await outcome()).toEqual(['stop'])
})

test('recording a single modifier key doesn’t bring up the questions of the desktop, which belong to the setup', async () => {
  const { recording, down, up, outcome } = openRecorder({ isAskedByDesktop: true })
  await recording.begin()
  down('ControlRight', 'Control', { ctrlKey: true })
  up('ControlRight')
  // Without `isAskedByDesktop`, `accessibility` would follow here, as it does for the right Shift
  // key above.
  expect(await outcome()).toEqual(['accept RightControl'])
})
