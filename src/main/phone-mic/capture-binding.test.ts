import { setImmediate } from 'node:timers/promises'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { DictationSession } from '#shared/dictation/records'
import { SessionSupersededError } from '../base/dictation'
import { installFakeDesktop } from '../base/testing/fake-desktop'
import { sampleSession } from '../base/testing/sample-snapshot'
import { CaptureBinding } from './capture-binding'

/**
 * States sent to the devices, calls to start, stop or cancel the dictation, and notices to the user, in their
 * order.
 */
let log: string[]
let active: DictationSession | null
let isBusy: boolean
let binding: CaptureBinding
let answerSignIn: (isSignedIn: boolean) => void
let endStart: (failure?: Error) => void
let stopFails: boolean

beforeEach(() => {
  installFakeDesktop()
  vi.useFakeTimers({ toFake: ['Date'] })
  log = []
  active = null
  isBusy = false
  stopFails = false
  binding = new CaptureBinding(
    {
      isBusy: () => isBusy || active !== null,
      isSignedIn: () => new Promise(resolve => (answerSignIn = resolve)),
      active: () => active,
      start: ({ captureId }) => {
        log.push(`start ${captureId}`)
        return new Promise((resolve, reject) => {
          endStart = failure => (failure ? reject(failure) : resolve(active))
        })
      },
      async stop() {
        log.push('stop')
        if (stopFails) throw new Error('No')
      },
      cancel: async ({ keepsWords }) => log.push(keepsWords ? 'cancel, but keep the words' : 'cancel'),
    },
    {
      kindOf: deviceId => (deviceId === 'watch' ? 'watch' : 'phone'),
      setCapturing() {},
      markLost: deviceId => log.push(`${deviceId} offline`),
      tell: async ({ captureId, phase, code }) =>
        void log.push([captureId, phase, code].filter(Boolean).join(' ')),
    },
    message => log.push(message),
  )
})
afterEach(() => vi.useRealTimers())

const capture = { deviceId: 'phone', captureId: 'c' }
const onWatch = { deviceId: 'watch', captureId: 'w' }
const observe = (state?: DictationSession['state']) => {
  active = active && state ? { ...active, state } : null
  binding.observeSession(active, null)
}
/** Begins a dictation on the desktop that a phone or watch records. */
const record = (deviceId: string, captureId?: string) => {
  active = sampleSession({ sessionId: 's', audioDeviceId: `phone:${deviceId}`, phoneCaptureId: captureId })
  binding.bindSession({ sessionId: 's', deviceId, captureId })
}

const steps = {
  'phone starts': () => void binding.handleCaptureStart(capture),
  'watch starts': () => void binding.handleCaptureStart(onWatch),
  'phone stops': () => void binding.handleCaptureStop(capture),
  'phone cancels': () => void binding.handleCaptureCancel(capture),
  'phone is left': () => void binding.handleCaptureCancel({ ...capture, reason: 'background' }),
  'watch goes dark': () => void binding.handleCaptureCancel({ ...onWatch, reason: 'hidden' }),
  'phone is lost': () => void binding.handleCaptureLost({ ...capture, reason: 'timeout' }),
  'phone is lost somehow': () => void binding.handleCaptureLost({ ...capture, reason: '' }),
  'watch is lost': () => void binding.handleCaptureLost({ ...onWatch, reason: 'disconnected' }),
  'phone names its capture': () => void binding.handleCaptureStop({ ...capture, sessionId: 's' }),

  'user is signed in': () => answerSignIn(true),
  'user is signed out': () => answerSignIn(false),
  'another dictation runs': () => {
    isBusy = true
  },
  'session begins': () => {
    record('phone', 'c')
    endStart()
  },
  'another session answers the start': () => endStart(),
  'start fails': () => endStart(new Error('No microphone')),
  'start is cancelled': () => endStart(new SessionSupersededError()),
  'desktop records on phone': () => record('phone', 'c'),
  'desktop records on phone, unnamed': () => record('phone'),
  'desktop records on watch': () => record('watch', 'w'),
  'dictation begins unbound': () => {
    active = sampleSession({ sessionId: 's', audioDeviceId: 'phone:phone' })
  },
  'desktop cancels': () => binding.noteSessionCancelled('s'),
  'desktop cancels the start': () => binding.noteSessionCancelled(),
  'stops will fail': () => {
    stopFails = true
  },
  'stops will work': () => {
    stopFails = false
  },
  recording: () => observe('recording'),
  transcribing: () => observe('transcribing'),
  inserting: () => observe('inserting'),
  'nothing was said': () => observe('empty'),
  'text is copied only': () => binding.reportSessionOutcome('s', { phase: 'error', code: 'copied_only' }),
  'text is there': () => binding.reportSessionOutcome('s', { phase: 'done' }),
  'session is gone': () => observe(),
  'session is gone with an error': () =>
    binding.observeSession(null, { kind: 'error', message: 'No', presentation: 'hud' }),
  '5 seconds pass': () => void vi.setSystemTime(Date.now() + 5000),
  '6 seconds pass': () => void vi.setSystemTime(Date.now() + 6000),
} satisfies Record<string, () => void>
type Step = keyof typeof steps

const begun: Step[] = ['phone starts', 'user is signed in', 'session begins']

test.each<[string, Step[], string[]]>([
  // Dictations that the user starts on a phone or watch.
  [
    'a dictation from beginning to end',
    [
      ...begun,
      'recording',
      'recording',
      'phone stops',
      'transcribing',
      'inserting',
      'text is there',
      'session is gone',
    ],
    ['start c', 'c recording', 'stop', 'c transcribing', 'c inserting', 'c done'],
  ],
  ['refused while a dictation runs', ['another dictation runs', 'phone starts'], ['c error session_busy']],
  ['refused while another device records', [...begun, 'watch starts'], ['start c', 'w error session_busy']],
  [
    'refused while another device begins',
    ['phone starts', 'watch starts', 'user is signed in'],
    ['w error session_busy', 'start c'],
  ],
  [
    'refused without a user',
    ['phone starts', 'user is signed out', 'phone stops'],
    ['c error not_signed_in'],
  ],
  [
    'free again after a refusal',
    ['phone starts', 'user is signed out', 'watch starts', 'user is signed in'],
    ['c error not_signed_in', 'start w'],
  ],
  [
    'a start that fails',
    ['phone starts', 'user is signed in', 'start fails'],
    ['start c', 'c error start_failed'],
  ],
  [
    'a start that the user cancels on the desktop',
    ['phone starts', 'user is signed in', 'desktop cancels the start', 'start is cancelled'],
    ['start c', 'c cancelled'],
  ],
  [
    'a start that another dictation has overtaken',
    ['phone starts', 'user is signed in', 'another session answers the start'],
    ['start c', 'c error session_busy'],
  ],
  [
    'a microphone of the desktop takes over',
    ['phone starts', 'desktop records on watch', 'user is signed in', 'recording'],
    ['c error session_busy', 'w recording'],
  ],

  // Dictations that are stopped or cancelled, also while they start, more than once or on both sides.
  [
    'a stop during the sign-in check',
    ['phone starts', 'phone stops', 'user is signed in', 'session begins'],
    ['start c', 'stop'],
  ],
  [
    'a stop during the start',
    ['phone starts', 'user is signed in', 'phone stops', 'phone stops', 'session begins'],
    ['start c', 'stop'],
  ],
  [
    'a cancel during the sign-in check',
    ['phone starts', 'phone cancels', 'user is signed in'],
    ['c cancelled'],
  ],
  [
    'a cancel during the start',
    ['phone starts', 'user is signed in', 'phone cancels', 'start is cancelled'],
    ['start c', 'cancel', 'c cancelled'],
  ],
  [
    'a cancel that wins over a stop',
    [
      'phone starts',
      'user is signed in',
      'phone stops',
      'phone cancels',
      'phone stops',
      'session begins',
      'session is gone',
    ],
    ['start c', 'cancel', 'c cancelled'],
  ],
  ['two stops', [...begun, 'phone stops', 'phone stops'], ['start c', 'stop']],
  [
    'a stop that fails can be repeated',
    [...begun, 'stops will fail', 'phone stops', 'stops will work', 'phone stops'],
    ['start c', 'stop', 'stop'],
  ],
  [
    'two cancels',
    [...begun, 'phone is left', 'phone is left', 'session is gone'],
    ['start c', 'cancel, but keep the words', '手机已停止录音', 'c cancelled'],
  ],
  [
    'a cancel after the stop',
    [...begun, 'phone stops', 'phone cancels', 'session is gone'],
    ['start c', 'stop', 'cancel', 'c cancelled'],
  ],
  [
    'a cancel on both sides',
    [...begun, 'desktop cancels', 'phone cancels', 'session is gone'],
    ['start c', 'c cancelled'],
  ],
  [
    'a stop after the end',
    [...begun, 'text is there', 'session is gone', 'phone stops'],
    ['start c', 'c done'],
  ],

  // Dictations that the user starts on the desktop and that a phone or watch records.
  [
    'recorded on the phone for the desktop',
    ['desktop records on phone', 'recording', 'transcribing', 'text is copied only'],
    ['c recording', 'c transcribing', 'c error copied_only'],
  ],
  [
    'a stop that comes before its session',
    ['phone stops', '5 seconds pass', 'desktop records on phone'],
    ['stop'],
  ],
  [
    'a cancel that comes before its session',
    ['watch goes dark', 'desktop records on watch', 'session is gone'],
    ['cancel, but keep the words', '手表已停止录音', 'w cancelled'],
  ],
  ['a stop that is too old', ['phone stops', '6 seconds pass', 'desktop records on phone'], []],
  ['a stop of another device', ['phone stops', 'desktop records on watch'], []],
  [
    'a capture without a name stays silent until it has one',
    ['desktop records on phone, unnamed', 'recording', 'phone names its capture', 'transcribing'],
    ['stop', 'c transcribing'],
  ],
  [
    'a session that nobody has bound is found by its device',
    ['dictation begins unbound', 'phone stops', 'transcribing'],
    ['stop', 'c transcribing'],
  ],

  // Cases in which a phone or a watch loses its connection.
  [
    'a phone lost in the middle',
    [...begun, 'phone is lost', 'phone is lost', 'session is gone'],
    ['start c', 'phone offline', 'cancel, but keep the words', '手机已断开', 'phone offline', 'c cancelled'],
  ],
  [
    'a watch lost in the middle',
    ['desktop records on watch', 'watch is lost'],
    ['watch offline', 'cancel, but keep the words', '手表已断开'],
  ],
  ['a phone that is lost without recording', ['phone is lost'], ['phone offline']],
  ['a loss that says nothing of the connection', ['phone is lost somehow'], []],

  // Dictations that end without reporting an outcome, which is taken from the snapshot then.
  ['nothing was said', [...begun, 'nothing was said'], ['start c', 'c error empty']],
  ['a session that vanishes', [...begun, 'session is gone'], ['start c', 'c error interrupted']],
  [
    'a session that vanishes with an error',
    [...begun, 'session is gone with an error'],
    ['start c', 'c error failed'],
  ],
])('%s', async (_, taken, expected) => {
  for (const step of taken) {
    steps[step]()
    await setImmediate()
  }
  expect(log).toEqual(expected)
})

test.each([
  [['phone stops'], false, []],
  [['phone cancels'], true, []],
  [['phone is left'], true, ['手机已停止录音']],
  [['phone is left', '6 seconds pass'], false, []],
  [['watch goes dark'], false, []],
] as [Step[], boolean, string[]][])(
  'after "%s", a dictation that finds no phone counts as cancelled: %s',
  (taken, isCancelled, told) => {
    for (const step of taken) steps[step]()
    expect(binding.consumeEarlyCancel('phone')).toBe(isCancelled)
    expect(binding.consumeEarlyCancel('phone')).toBe(false)
    expect(log).toEqual(told)
  },
)
