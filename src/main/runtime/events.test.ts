import { afterEach, expect, test, vi } from 'vitest'
import { emitWireEvent, type RuntimeEventName, RuntimeEvents } from './events'

afterEach(() => vi.restoreAllMocks())

const phone = { deviceId: 'p', kind: 'phone', parentDeviceId: null }
const watch = { deviceId: 'w', kind: 'watch', parentDeviceId: 'p' }

test.each<[RuntimeEventName, object, unknown]>([
  ['hotkey-released', { id: 'dictation' }, { id: 'dictation', durationMs: 0 }],
  ['asr-partial', { sid: 's', text: 'so far' }, { sessionId: 's', text: 'so far' }],
  [
    'channel-unavailable',
    { code: 'offline', http_status: 'x', attempt: 2 },
    { code: 'offline', httpStatus: null, attempt: 2 },
  ],
  ['polish-error', { sid: 's', message: 'm', code: 7, details: [] }, { sessionId: 's', message: 'm' }],
  [
    'ws-close',
    { sid: 's', code: 1011, reason: 'r', error_code: 'quota', category: '', details: { used: 1 } },
    { sessionId: 's', code: 1011, reason: 'r', errorCode: 'quota', details: { used: 1 } },
  ],
  ['phone-mic-device', { ...phone, connected: true }, { ...phone, connected: true, available: true }],
  ['phone-mic-device', { ...watch, connected: true }, { ...watch, connected: true, available: false }],
  [
    'phone-mic-device',
    { ...watch, connected: 1, available: true },
    { ...watch, connected: false, available: false },
  ],
  ['phone-mic-listener', { listening: 'yes', port: 1.5 }, { listening: false, port: null }],
  ['phone-mic-capture-start', { deviceId: 'p', captureId: '' }, undefined],
  ['phone-mic-paired', { ...phone, key: '' }, undefined],
])('the event %s with %j is passed on as %j', (event, wire, payload) => {
  const events = new RuntimeEvents()
  const listener = vi.fn()
  events.on(event, listener)
  emitWireEvent(events, { event, ...wire })
  expect(listener.mock.calls).toEqual(payload === undefined ? [] : [[payload]])
})

test('a listener that fails doesn’t keep the event from the others', async () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  const events = new RuntimeEvents()
  const heard = vi.fn()
  events.on('log', () => {
    throw new Error('at once')
  })
  events.on('log', async () => {
    throw new Error('later')
  })
  events.on('log', heard)
  events.emit('log', 'text')
  expect(heard).toHaveBeenCalledWith('text')
  await vi.waitFor(() => expect(logged).toHaveBeenCalledTimes(2))
})
