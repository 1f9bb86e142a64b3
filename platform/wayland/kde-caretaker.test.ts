import { sessionBus } from '@jellybrick/dbus-next'
import { expect, test, vi } from 'vitest'
import { serveObject } from '../desktop/system/bus-service'
import { VirtualDesktop } from '../virtual-desktop/virtual-desktop'
import { KdeCaretaker } from './kde-caretaker'

test('when a process ends, its shortcuts are unregistered in Plasma', async () => {
  const desktop = await VirtualDesktop.start()
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', desktop.environment.DBUS_SESSION_BUS_ADDRESS)
  const bus = sessionBus()
  const freed: unknown[][] = []
  await serveObject(bus, '/kglobalaccel', {
    interface: 'org.kde.KGlobalAccel',
    methods: { unregister: { returns: 'b', call: (...names: unknown[]) => [freed.push(names) > 0] } },
    properties: {},
  })
  await bus.requestName('org.kde.kglobalaccel')

  const caretaker = new KdeCaretaker('org.nuvra.Nuvra')
  for (const shortcut of ['cancel@7', 'action-note/v2@7', 'cancel@7']) caretaker.lookAfter(shortcut)
  expect(freed).toEqual([])
  caretaker.finish()
  await expect
    .poll(() => freed)
    .toEqual([
      ['org.nuvra.Nuvra', 'cancel@7'],
      ['org.nuvra.Nuvra', 'action-note/v2@7'],
    ])
  bus.disconnect()
  await desktop.stop()
})
