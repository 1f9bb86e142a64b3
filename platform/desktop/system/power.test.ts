import { sessionBus, Variant } from '@jellybrick/dbus-next'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { VirtualDesktop } from '../../virtual-desktop/virtual-desktop'
import type { PowerEvent } from '../contract'
import { serveObject } from './bus-service'
import { onSignal } from './message-bus'
import { SystemPower } from './power'

let desktop: VirtualDesktop

beforeAll(async () => {
  desktop = await VirtualDesktop.start()
  vi.stubEnv('DBUS_SYSTEM_BUS_ADDRESS', desktop.environment.DBUS_SESSION_BUS_ADDRESS)
  vi.stubEnv('XDG_SESSION_ID', '7')
})
afterAll(async () => {
  vi.unstubAllEnvs()
  await desktop.stop()
})

test('sleep and lock are told as the login manager tells them', async () => {
  // Says what the real one says, on the bus of the virtual desktop.
  const bus = sessionBus({ busAddress: desktop.environment.DBUS_SESSION_BUS_ADDRESS })
  const sessionPath = '/org/freedesktop/login1/session/_37'
  const manager = await serveObject(bus, '/org/freedesktop/login1', {
    interface: 'org.freedesktop.login1.Manager',
    methods: { GetSession: { returns: 'o', call: (id: string) => [id === '7' ? sessionPath : '/'] } },
    properties: {},
  })
  const session = await serveObject(bus, sessionPath, {
    interface: 'org.freedesktop.DBus.Properties',
    methods: {},
    properties: {},
  })
  const lock = (isLocked: boolean) =>
    session.signal(
      'PropertiesChanged',
      'sa{sv}as',
      'org.freedesktop.login1.Session',
      { LockedHint: new Variant('b', isLocked) },
      [],
    )
  await bus.requestName('org.freedesktop.login1')

  const power = new SystemPower('Nuvra')
  const events: PowerEvent[] = []
  for (const event of ['suspend', 'resume', 'lock-screen', 'unlock-screen'] as const)
    power.on(event, () => events.push(event))
  await expect
    .poll(() => {
      lock(true)
      return events
    })
    .toContain('lock-screen')
  manager.signal('PrepareForSleep', 'b', true)
  manager.signal('PrepareForSleep', 'b', false)
  lock(false)
  await expect.poll(() => events.slice(-3)).toEqual(['suspend', 'resume', 'unlock-screen'])

  power.close()
  bus.disconnect()
})

test('the session is held with a reason, until that is gone', async () => {
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', desktop.environment.DBUS_SESSION_BUS_ADDRESS)
  const bus = sessionBus()
  const held: unknown[][] = []
  await serveObject(bus, '/org/gnome/SessionManager', {
    interface: 'org.gnome.SessionManager',
    methods: { Inhibit: { returns: 'u', call: (...asked: unknown[]) => [held.push(asked)] } },
    properties: {},
  })
  await bus.requestName('org.gnome.SessionManager')
  const left: unknown[] = []
  const change = { interface: 'org.freedesktop.DBus', member: 'NameOwnerChanged' }
  await onSignal(bus, change, ([, , owner]) => owner === '' && left.push(owner))

  const release = new SystemPower('Nuvra').holdSession('a text is not saved')
  await expect.poll(() => held).toEqual([['Nuvra', 0, 'a text is not saved', 1]])
  expect(left).toEqual([])
  release()
  await expect.poll(() => left.length).toBe(1)
  bus.disconnect()
})

test('without a login manager events can be raised, and a blocker is kept until it is stopped', () => {
  vi.stubEnv('DBUS_SYSTEM_BUS_ADDRESS', 'unix:path=/nowhere')
  const power = new SystemPower('Nuvra')
  let resumes = 0
  const remove = power.on('resume', () => resumes++)
  power.raise('resume')
  remove()
  power.raise('resume')
  expect(resumes).toBe(1)

  const blocker = power.startBlocker()
  expect(power.startBlocker()).not.toBe(blocker)
  expect(power.isBlockerStarted(blocker)).toBe(true)
  power.stopBlocker(blocker)
  expect(power.isBlockerStarted(blocker)).toBe(false)
  power.close()
})
