import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { RuntimeEvent } from '#shared/runtime/events'
import { type PairingLink, PhoneLine, SimulatedPhone } from '../../phone/simulated-phone'
import { ToneListener } from '../../speech/tones'
import type { KnownDevice } from './admission'
import { isNearby } from './phone-listener'
import { PhoneMicrophone } from './phone-microphone'

let stateDir: string
let microphone: PhoneMicrophone
let events: RuntimeEvent[]
let devices: KnownDevice[]
/** Whether the main process, played by this test, stores newly paired devices. */
let canStore: boolean
const phones: SimulatedPhone[] = []

const configure = (change: object = {}) =>
  microphone.configure({
    enabled: true,
    desktopId: 'desk',
    desktopName: 'Desk',
    stateDir,
    preferredPort: 0,
    devices,
    revokedWatchIds: [],
    ...change,
  })

beforeEach(async () => {
  stateDir = await mkdtemp(path.join(tmpdir(), 'phone-microphone-'))
  events = []
  devices = []
  canStore = true
  microphone = new PhoneMicrophone(event => {
    events.push(event)
    if (event.event !== 'phone-mic-paired' || !canStore) return
    devices = [...devices.filter(({ deviceId }) => deviceId !== event.deviceId), event]
    void configure()
  }, 500)
})
afterEach(async () => {
  vi.useRealTimers()
  for (const phone of phones.splice(0)) phone.vanish()
  microphone.close()
  await rm(stateDir, { recursive: true })
})

async function link(): Promise<PairingLink> {
  const { port, fingerprint } = await configure()
  return { port: port!, fingerprint: fingerprint!, code: microphone.startPairing(300).code }
}

async function pairedPhone(): Promise<SimulatedPhone> {
  const phone = await SimulatedPhone.pair(await link())
  phones.push(phone)
  return phone
}

const told = (event: string, fields: object = {}) =>
  vi.waitFor(() => expect(events).toContainEqual(expect.objectContaining({ event, ...fields })))

/** Opens the phone's microphone as a dictation does, and decodes the text from its sound. */
async function openMicrophone(captureId: string) {
  const listener = new ToneListener()
  const sound = { text: '' }
  const { release } = await microphone.openMicrophone(captureId, 'session', pcm => {
    sound.text += listener.hear(new Int16Array(new Uint8Array(pcm).buffer))
  })
  return { sound, release }
}

test('nothing listens until phones are switched on, and all devices are disconnected when they are switched off', async () => {
  expect(await configure({ enabled: false })).toMatchObject({ listening: false, port: null })
  expect(() => microphone.startPairing(300)).toThrow('not listening')
  const phone = await pairedPhone()
  expect(microphone.status().devices).toMatchObject([{ connected: true, available: true, capturing: false }])
  await configure({ enabled: false })
  await phone.sees('disabled')
  await expect(SimulatedPhone.connect(phone.pairing)).rejects.toThrow('ECONNREFUSED')
})

test('a free port is used when the preferred one is taken', async () => {
  const other = new PhoneMicrophone(() => {})
  const configuration = { desktopId: '', desktopName: '', stateDir, devices: [], revokedWatchIds: [] }
  const { port } = await other.configure({ ...configuration, enabled: true, preferredPort: 0 })
  const mine = await configure({ preferredPort: port })
  expect(mine).toMatchObject({ listening: true })
  expect(mine.port).not.toBe(port)
  other.close()
})

test('a paired device connects again with its key, also after a restart of the desktop, until it is removed', async () => {
  const { pairing } = await pairedPhone()
  const { port } = microphone.status()
  microphone.close()
  expect(await configure({ preferredPort: port })).toMatchObject({ port, fingerprint: pairing.fingerprint })
  events.length = 0
  const phone = await SimulatedPhone.connect(pairing)
  phones.push(phone)
  await told('phone-mic-device', { deviceId: pairing.device.deviceId, connected: true })

  const again = await SimulatedPhone.connect(pairing)
  phones.push(again)
  await phone.sees('replaced')
  expect(microphone.status().devices).toHaveLength(1)

  devices = []
  await configure()
  await again.sees('revoked')
  await expect(SimulatedPhone.connect(pairing)).rejects.toThrow('unknown_device')
})

test('a watch is paired only through a paired phone, and records once it reports that it can', async () => {
  const watch = { kind: 'watch', deviceId: 'watch', parentDeviceId: 'unknown' } as const
  await expect(SimulatedPhone.pair(await link(), watch)).rejects.toThrow('unknown_device')
  const { deviceId } = (await pairedPhone()).pairing.device
  const paired = await SimulatedPhone.pair(await link(), { ...watch, parentDeviceId: deviceId })
  phones.push(paired)
  await told('phone-mic-device', { deviceId: 'watch', parentDeviceId: deviceId, available: false })
  expect(() => microphone.record('watch')).toThrow('phone_busy')
  paired.send({ type: 'status', available: true })
  await told('phone-mic-device', { deviceId: 'watch', available: true })

  devices = devices.filter(device => device.kind === 'phone')
  await configure({ revokedWatchIds: ['watch'] })
  await paired.sees('revoked')
  await expect(SimulatedPhone.connect(paired.pairing)).rejects.toThrow('revoked')
})

test('device and desktop refuse each other when their keys differ', async () => {
  const { pairing } = await pairedPhone()
  const key = Buffer.alloc(32).toString('base64')
  await expect(SimulatedPhone.connect({ ...pairing, key })).rejects.toThrow('not the desktop')
  const line = await PhoneLine.open(pairing.port, pairing.fingerprint)
  await line.ask({ type: 'hello', deviceId: pairing.device.deviceId, nonce: key }, 'challenge')
  await expect(line.ask({ type: 'proof', proof: key }, 'welcome')).rejects.toThrow('wrong_proof')
})

const codes: [string, (code: string) => string | Promise<string>][] = [
  ['wrong', code => 'x'.repeat(code.length)],
  [
    'called off',
    code => {
      microphone.cancelPairing()
      return code
    },
  ],
  [
    'replaced by another',
    code => {
      microphone.startPairing(300)
      return code
    },
  ],
  [
    'older than its time',
    code => {
      vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 300_000 })
      return code
    },
  ],
  [
    'used already',
    async code => {
      const { port, fingerprint } = await configure()
      phones.push(await SimulatedPhone.pair({ port: port!, fingerprint: fingerprint!, code }))
      return code
    },
  ],
]
test.each(codes)('a pairing code that is %s pairs no device', async (_, spoil) => {
  const good = await link()
  const code = await spoil(good.code)
  events.length = 0
  await expect(SimulatedPhone.pair({ ...good, code })).rejects.toThrow('wrong_code')
  expect(events).toEqual([])
})

test('neither wrong codes nor idle connections of another computer keep a phone from pairing', async () => {
  const good = await link()
  for (let tries = 0; tries < 20; tries++)
    await expect(SimulatedPhone.pair({ ...good, code: 'guess' })).rejects.toThrow('wrong_code')
  const silent = Array.from({ length: 40 }, () =>
    connect({ port: good.port, host: '127.0.0.1', localAddress: '127.0.0.2' }).on('error', () => {}),
  )
  await Promise.all(silent.map(line => once(line, 'connect')))
  phones.push(await SimulatedPhone.pair(good))
  for (const line of silent) line.destroy()
})

test.each([
  ['192.168.1.5', true],
  ['172.31.0.9', true],
  ['172.32.0.9', false],
  ['8.8.8.8', false],
  [undefined, false],
])('a connection from %s is accepted: %s', (address, isHeard) => expect(isNearby(address)).toBe(isHeard))

test('a phone sends nothing to a desktop with an unknown certificate', async () => {
  await expect(SimulatedPhone.pair({ ...(await link()), fingerprint: '00' })).rejects.toThrow('foreign')
  expect(events).toEqual([])
})

test('a device that could not be stored is not told that it is paired', async () => {
  canStore = false
  await expect(SimulatedPhone.pair(await link())).rejects.toThrow('not_saved')
  expect(microphone.status().devices).toEqual([])
})

test('a dictation gets a recording that began on the phone from its first word, however late the dictation begins', async () => {
  const phone = await pairedPhone()
  const captureId = phone.start()
  await told('phone-mic-capture-start', { deviceId: phone.pairing.device.deviceId, captureId })
  await phone.speak('first words')
  phone.stop()
  await told('phone-mic-capture-stop', { captureId })
  const { sound, release } = await openMicrophone(captureId)
  await release()
  expect(sound.text).toBe('first words')

  microphone.showSession({ captureId, phase: 'transcribing', code: undefined })
  // Only the second cancellation gives up the text, because it comes from the user. The first one has a
  // reason: the phone was put away.
  phone.cancel('hidden')
  phone.cancel()
  await told('phone-mic-capture-cancel', { captureId, sessionId: 'session' })
  expect(events.filter(({ event }) => event === 'phone-mic-capture-cancel')).toHaveLength(1)
  microphone.showSession({ captureId, phase: 'error', code: 'empty' })
  expect(await phone.sees('error')).toEqual({ type: 'session', captureId, phase: 'error', code: 'empty' })
})

test('the desktop can start a recording on the phone, and gets it up to the last word', async () => {
  const phone = await pairedPhone()
  const captureId = microphone.record(phone.pairing.device.deviceId)
  const { sound, release } = await openMicrophone(captureId)
  expect(() => microphone.record(phone.pairing.device.deviceId)).toThrow('phone_busy')
  await phone.speak('to the very end')
  await release()
  expect(sound.text).toBe('to the very end')
  expect(events.filter(({ event }) => event.startsWith('phone-mic-capture'))).toEqual([])
})

const refusals: [string, (phone: SimulatedPhone, captureId: string) => void][] = [
  [
    'phone_mic_denied',
    (phone, captureId) => phone.send({ type: 'refuse', captureId, code: 'phone_mic_denied' }),
  ],
  ['phone_cancelled', (phone, captureId) => phone.send({ type: 'cancel', captureId })],
  ['phone_stopped', (phone, captureId) => phone.send({ type: 'cancel', captureId, reason: 'background' })],
  ['phone_unavailable', phone => phone.vanish()],
]
test.each(refusals)('the desktop learns why a phone does not record: %s', async (code, answer) => {
  const phone = await pairedPhone()
  phone.onRecord = captureId => answer(phone, captureId)
  const captureId = microphone.record(phone.pairing.device.deviceId)
  await expect(openMicrophone(captureId)).rejects.toMatchObject({
    code,
    message: expect.stringContaining(code),
  })
})

const losses: [string, (phone: SimulatedPhone) => unknown][] = [
  ['disconnected', phone => phone.vanish()],
  ['disabled', () => configure({ enabled: false })],
  ['replaced', async phone => phones.push(await SimulatedPhone.connect(phone.pairing))],
]
test.each(losses)('the loss of a phone that is recording is reported: %s', async (reason, lose) => {
  const phone = await pairedPhone()
  const captureId = phone.start()
  await told('phone-mic-capture-start', { captureId })
  await openMicrophone(captureId)
  await lose(phone)
  const { deviceId } = phone.pairing.device
  await told('phone-mic-capture-lost', { deviceId, captureId, sessionId: 'session', reason })
  await told('phone-mic-device', { deviceId, connected: false })
})
