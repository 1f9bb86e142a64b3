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
  for (const bus of ['DBUS_SYSTEM_BUS_ADDRESS', 'DBUS_SESSION_BUS_ADDRESS'])
    vi.stubEnv(bus, desktop.environment.DBUS_SESSION_BUS_ADDRESS)
  vi.stubEnv('XDG_SESSION_ID', '7')
})
afterAll(async () => {
  vi.unstubAllEnvs()
  await desktop.stop()
})

test('sleep and screen locks are reported by the login manager and by screen savers', async () => {
  // Simulates the login manager and a screen saver on the bus of the virtual desktop.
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
    properties: { LockedHint: { type: 'b', value: () => true } },
  })
  const screenSaver = await serveObject(bus, '/org/mate/ScreenSaver', {
    interface: 'org.mate.ScreenSaver',
    methods: {},
    properties: {},
  })
  const change = (property: string, value: boolean) =>
    session.signal(
      'PropertiesChanged',
      'sa{sv}as',
      'org.freedesktop.login1.Session',
      { [property]: new Variant('b', value) },
      [],
    )
  await bus.requestName('org.freedesktop.login1')

  const power = new SystemPower('Nuvra')
  const events: PowerEvent[] = []
  for (const event of ['suspend', 'resume', 'lock-screen', 'unlock-screen'] as const)
    power.on(event, () => events.push(event))
  await expect.poll(() => events, { message: 'it was locked before' }).toEqual(['lock-screen'])

  const told = () => events.splice(0)
  told()
  screenSaver.signal('ActiveChanged', 'b', true)
  manager.signal('PrepareForSleep', 'b', true)
  manager.signal('PrepareForSleep', 'b', false)
  await expect.poll(told).toEqual(['suspend', 'resume'])
  // Becoming inactive doesn't count as leaving the session here: it has never been active.
  change('Active', false)
  change('LockedHint', false)
  expect(power.isScreenLocked(), 'as long as one of them says so').toBe(true)
  screenSaver.signal('ActiveChanged', 'b', false)
  await expect.poll(told).toEqual(['unlock-screen'])
  expect(power.isScreenLocked()).toBe(false)

  change('Active', true)
  change('Active', false)
  await expect.poll(told, { message: 'somebody else has the screen' }).toEqual(['lock-screen'])
  change('Active', true)
  await expect.poll(told).toEqual(['unlock-screen'])

  power.close()
  bus.disconnect()
})

test('a screen lock ends when the user can work again, even if no program reports its end', async () => {
  let mayBeLocked = true
  const power = new SystemPower('Nuvra', {
    async watch(follow) {
      follow('one that crashes', true)
      return () => {}
    },
    mayBeLocked: async () => mayBeLocked,
  })
  const isOpen = new Promise<void>(resolve => power.on('unlock-screen', resolve))
  expect(power.isScreenLocked()).toBe(true)
  mayBeLocked = false
  await isOpen
  expect(power.isScreenLocked()).toBe(false)
  power.close()
})

test.each([
  {
    held: 'the end of the session',
    name: 'org.gnome.SessionManager',
    hold: (power: SystemPower) => power.holdSession('a text is not saved'),
    told: ['Nuvra', 0, 'a text is not saved', 1],
  },
  {
    held: 'the lock of a screen whose user speaks',
    name: 'org.freedesktop.ScreenSaver',
    hold(power: SystemPower) {
      const blocker = power.startBlocker()
      return () => power.stopBlocker(blocker)
    },
    told: ['Nuvra', 'Dictation'],
  },
])('$held is blocked, with a reason, until the block is released', async ({ name, hold, told }) => {
  const bus = sessionBus()
  const held: unknown[][] = []
  let holder = ''
  bus.addMethodHandler(({ member, sender = '' }) => {
    if (member === 'Inhibit') holder = sender
    return false
  })
  await serveObject(bus, `/${name.replaceAll('.', '/')}`, {
    interface: name,
    methods: { Inhibit: { returns: 'u', call: (...asked: unknown[]) => [held.push(asked)] } },
    properties: {},
  })
  await bus.requestName(name)
  const left: unknown[] = []
  const change = { interface: 'org.freedesktop.DBus', member: 'NameOwnerChanged' }
  await onSignal(bus, change, ([connection, , owner]) => owner === '' && left.push(connection))

  const release = hold(new SystemPower('Nuvra'))
  await expect.poll(() => held).toEqual([told])
  expect(left).not.toContain(holder)
  release()
  await expect.poll(() => left).toContain(holder)
  bus.disconnect()
})

test('without a login manager, events can still be raised, and blockers started and stopped', () => {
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
