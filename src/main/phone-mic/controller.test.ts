/*
 * Runs a PhoneMicController with a real device store in a temporary folder and a FakeProgram in
 * place of the runtime program. A test sets the program's answers by request path, drives the
 * controller through syncConfig or the events the program would report, then checks getState and
 * the request bodies. `phoneMic`, `canSeal` and `deps` are looked up again whenever the code needs
 * them, so a test can change them midway. The last tests cover the pairing link and the computer's
 * name.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { DEFAULT_SETTINGS } from '#shared/settings/schema'
import { type Host, initHost } from '../base/host'
import { installFakeDesktop } from '../base/testing/fake-desktop'
import { RuntimeClient } from '../runtime/client'
import { FakeProgram } from '../runtime/testing/fake-program'
import { PhoneMicController, type PhoneMicControllerDeps } from './controller'
import { desktopDisplayName } from './desktop-name'
import { PhoneMicDeviceStore } from './device-store'
import { Pairing } from './pairing'

/**
 * Must be 32 bytes in Base64: the store drops a device whose key has another length when it reads
 * the file.
 */
const key = Buffer.alloc(32, 7).toString('base64')
const phone = { deviceId: 'p', kind: 'phone', parentDeviceId: null, name: 'Phone', model: 'X', key } as const
const watch = { ...phone, deviceId: 'w', kind: 'watch', parentDeviceId: 'p' } as const
/**
 * One public and one private address, and a fingerprint in capitals, so that the pairing test can
 * tell what is filtered or converted.
 */
const listening = { listening: true, port: 4000, fingerprint: 'AB', addresses: ['8.8.8.8', '192.168.1.5'] }

let folder: string
let program: FakeProgram
let deps: PhoneMicControllerDeps
let controller: PhoneMicController
let phoneMic: { enabled: boolean; inputSource: 'auto' }
let canSeal: boolean

beforeEach(async () => {
  const { vault } = installFakeDesktop()
  initHost({ broadcastSessionSnapshot() {} } as Partial<Host> as Host)
  folder = await mkdtemp(path.join(tmpdir(), 'phone-mic-'))
  phoneMic = { enabled: true, inputSource: 'auto' }
  canSeal = true
  // An answer is a value or a function of the request body. The one for the configuration follows
  // `enabled`, so a listener that is switched off also reports that it isn't listening.
  program = new FakeProgram({
    '/phone-mic/config': ({ enabled }: { enabled: boolean }) => (enabled ? listening : { listening: false }),
    '/phone-mic/status': { ...listening, devices: [] },
    '/phone-mic/pairing': { code: 'a b', expiresAt: 1_800_000_000.9 },
  })
  program.isReady = true
  const runtime = new RuntimeClient(() => program)
  // The controller keeps this very object, so a test can still set `ensureLanAccess` later. While
  // it is missing, the controller takes access from the network as allowed.
  deps = {
    runtime,
    stateDir: folder,
    store: new PhoneMicDeviceStore(folder, { ...vault, isAvailable: () => canSeal }),
    settings: { read: async () => ({ ...DEFAULT_SETTINGS, phoneMic }) },
    desktopName: async () => 'Ann & Bob',
    couldNotSave: vi.fn(),
  }
  controller = new PhoneMicController(deps)
})
afterEach(async () => {
  // The controller stores the listener's port without waiting for it. Flushing queues behind that
  // write, so the folder isn't removed while the store still uses it.
  await deps.store.flush()
  await rm(folder, { recursive: true })
})

const configurations = () =>
  program.asked.filter(({ path }) => path === '/phone-mic/config').map(({ body }) => body)
const online = (deviceId: string) => ({ ...phone, deviceId, connected: true, available: true })

test('the listener gets the settings and paired devices, and the state shows whether it is running', async () => {
  await controller.syncConfig()
  expect(configurations()).toMatchObject([{ enabled: true, desktopName: 'Ann & Bob', devices: [] }])
  expect(controller.getState()).toMatchObject({ ...listening, runtimeError: null, lanAccessBlocked: false })

  // Four calls at once cost two runs, not four: 1 configuration from before + 2 = 3. The last one
  // already carries port 4000, which the first reply made the controller store.
  await Promise.all([1, 2, 3, 4].map(() => controller.syncConfig()))
  expect(configurations()).toHaveLength(3)
  expect(configurations()[2]).toMatchObject({ preferredPort: 4000 })

  program.answers['/phone-mic/config'] = () => Promise.reject(new Error('No network'))
  await controller.syncConfig()
  expect(controller.getState()).toMatchObject({ listening: false, runtimeError: 'No network' })
  // The program still rejects the request, but an error is only shown while the user wants the
  // listener.
  phoneMic.enabled = false
  await controller.syncConfig()
  expect(controller.getState().runtimeError).toBeNull()
})

test('if the firewall keeps phones out, the user is asked again only on request', async () => {
  deps.ensureLanAccess = vi.fn(async () => false)
  await controller.syncConfig()
  await controller.syncConfig()
  // The refusal is remembered as `false`, which `??=` doesn't replace, so the second sync doesn't
  // ask. The program is still configured, with `enabled: false`, so that a running listener would
  // stop.
  expect(deps.ensureLanAccess).toHaveBeenCalledOnce()
  expect(configurations().at(-1)).toMatchObject({ enabled: false })
  expect(controller.getState()).toMatchObject({
    listening: false,
    lanAccessBlocked: true,
    runtimeError: null,
  })
  deps.ensureLanAccess = async () => true
  // `checkLanAccess` discards the remembered answer before the sync. Without it, the new
  // `ensureLanAccess` wouldn't be called.
  await controller.syncConfig({ checkLanAccess: true })
  expect(controller.getState()).toMatchObject({ listening: true, lanAccessBlocked: false })
})

test('a paired device is stored and sent to the listener, and removing a phone also removes its watch', async () => {
  await controller.devicePaired(phone)
  await controller.devicePaired(watch)
  expect(configurations().at(-1)).toMatchObject({
    devices: [
      { deviceId: 'p', key },
      { deviceId: 'w', key },
    ],
  })
  expect(JSON.stringify(controller.getState())).not.toContain(key)
  // The watch goes because its `parentDeviceId` is 'p'. Only ids of watches are listed as revoked,
  // so 'p' itself isn't.
  await controller.removeDevice('p')
  expect(configurations().at(-1)).toMatchObject({ devices: [], revokedWatchIds: ['w'] })
})

test('a device that could not be stored is reported to the user, and not sent to the listener', async () => {
  // Sealing the key now throws in the store, and devicePaired returns before it marks the device
  // as live or syncs.
  canSeal = false
  await controller.devicePaired(phone)
  expect(deps.couldNotSave).toHaveBeenCalledOnce()
  expect(configurations()).toEqual([])
  expect(controller.getState().devices).toEqual([])
})

test('events of a device win over an older status reply', async () => {
  await controller.devicePaired(phone)
  await controller.devicePaired(watch)
  // The event arrives while the status request is under way, so it is newer than the moment noted
  // before the request. The reply's `available: true` for 'p' must lose, while 'w', which had no
  // event since, takes the reply's values.
  program.answers['/phone-mic/status'] = async () => {
    await controller.deviceChanged({ ...online('p'), available: false })
    return { ...listening, devices: [online('p'), online('w')] }
  }
  await controller.syncConfig()
  expect(controller.getState().devices).toMatchObject([
    { deviceId: 'p', connected: true, available: false },
    { deviceId: 'w', connected: true, available: true },
  ])
  // If the listener for phones ends while the state of the devices is requested, the reply is ignored.
  program.answers['/phone-mic/status'] = () => {
    controller.listenerChanged({ listening: false, port: null, error: 'Gone' })
    return { ...listening, devices: [online('p')] }
  }
  await controller.syncConfig()
  expect(controller.getState().devices).toMatchObject([{ connected: false }, { connected: false }])
})

test('of two phones the one that connected last records', async () => {
  for (const deviceId of ['p', 'q']) await controller.devicePaired({ ...phone, deviceId })
  const chosen = () => controller.resolveDictationSource({ ...DEFAULT_SETTINGS, phoneMic }, true)
  program.answers['/phone-mic/status'] = { ...listening, devices: [] }
  // The second event of 'p' changes nothing about its connection, so it doesn't count as
  // connecting again, and 'q' stays the latest.
  for (const deviceId of ['p', 'q', 'p']) await controller.deviceChanged(online(deviceId))
  expect(chosen()).toMatchObject({ deviceId: 'q' })
  await controller.deviceChanged({ ...online('p'), connected: false, available: false })
  await controller.deviceChanged(online('p'))
  expect(chosen()).toMatchObject({ deviceId: 'p' })
})

test('the pairing link contains the private addresses and the port of the listener', async () => {
  const pairing = new Pairing(controller, deps)
  // Works without an earlier syncConfig. In the link, the public address is left out, the
  // fingerprint is in small letters, name and code are percent-encoded, and the expiry loses its
  // fraction: 1800000000.9 becomes 1800000000.
  const answer = await pairing.startPairing()
  const { desktopId } = await deps.store.read()
  expect(answer).toMatchObject({
    ok: true,
    pairing: {
      url: `nuv://phone-mic/pair?v=1&id=${desktopId}&name=Ann%20%26%20Bob&h=192.168.1.5&p=4000&fp=ab&c=a%20b&exp=1800000000`,
    },
  })

  program.answers['/phone-mic/pairing'] = () => Promise.reject(new Error('… (HTTP 409)'))
  expect(await pairing.startPairing()).toEqual({ ok: false, reason: 'not_listening' })
  program.answers['/phone-mic/pairing'] = () => Promise.reject(new Error('Gone'))
  expect(await pairing.startPairing()).toEqual({ ok: false, reason: 'runtime_unavailable' })
  // The program still fails with 'Gone', yet the setting decides the reason.
  phoneMic.enabled = false
  expect(await pairing.startPairing()).toEqual({ ok: false, reason: 'disabled' })
})

// Outputs of the macOS tool that tells the computer's name, written after its documentation, not recorded.
const named = async () => ({ stdout: 'Ann’s Mac\n' })
const unnamed = async () => ({ stdout: '\n' })
const broken = async () => Promise.reject(new Error('No such tool'))
// The ending `.local` is cut in any case of letters. Linux rows pass a tool that would answer, to
// show that it isn't asked there; an empty host name ends at the fixed name.
test.each([
  ['darwin', 'mac.local', named, 'Ann’s Mac'],
  ['darwin', 'mac.LOCAL', unnamed, 'mac'],
  ['darwin', 'mac', broken, 'mac'],
  ['linux', 'desk.local', named, 'desk'],
  ['linux', '', named, 'Nuvra'],
])('on %s the computer with the host name "%s" gets a readable name', async (platform, host, run, name) => {
  expect(await desktopDisplayName(platform, host, run)).toBe(name)
})
