import { writeFileSync } from 'node:fs'
import path from 'node:path'
import { type MessageBus, sessionBus, Variant } from '@jellybrick/dbus-next'
import { PNG } from 'pngjs'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { VirtualDesktop } from '../../virtual-desktop/virtual-desktop'
import { serveObject } from './bus-service'
import { callMethod, onSignal } from './message-bus'
import { SystemTray } from './tray'

let desktop: VirtualDesktop
let panel: MessageBus
let icon: string

beforeAll(async () => {
  desktop = await VirtualDesktop.start()
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', desktop.environment.DBUS_SESSION_BUS_ADDRESS)
  panel = sessionBus()
  icon = path.join(desktop.folder, 'icon.png')
  const png = new PNG({ width: 1, height: 1 })
  png.data.set([10, 20, 30, 255])
  writeFileSync(icon, PNG.sync.write(png))
})
afterAll(async () => {
  panel.disconnect()
  vi.unstubAllEnvs()
  await desktop.stop()
})

test('a panel that starts later shows the icon and its menu, and clicks on both are reported', async () => {
  const chosen: string[] = []
  const tray = new SystemTray('Nuvra', icon, 'Nuvra', () => null)
  tray.onClick(() => chosen.push('icon'))
  tray.setMenu([
    { label: 'Show Main_Window', click: () => chosen.push('show') },
    { type: 'separator' },
    { label: 'Quit', enabled: false, click: () => chosen.push('quit') },
  ])

  const registered: string[] = []
  await serveObject(panel, '/StatusNotifierWatcher', {
    interface: 'org.kde.StatusNotifierWatcher',
    methods: {
      RegisterStatusNotifierItem: {
        call(name: string) {
          registered.push(name)
          return []
        },
      },
    },
    properties: {},
  })
  await panel.requestName('org.kde.StatusNotifierWatcher')
  await expect.poll(() => registered.length).toBeGreaterThan(0)
  const ask = (object: string, member: string, signature: string, ...body: unknown[]) =>
    callMethod(panel, {
      destination: registered[0]!,
      path: object,
      interface:
        { Get: 'org.freedesktop.DBus.Properties', Activate: 'org.kde.StatusNotifierItem' }[member] ??
        'com.canonical.dbusmenu',
      member,
      signature,
      body,
    })

  const [picture] = await ask('/StatusNotifierItem', 'Get', 'ss', 'org.kde.StatusNotifierItem', 'IconPixmap')
  expect((picture as Variant).value).toEqual([[1, 1, Buffer.from([255, 10, 20, 30])]])
  await ask('/StatusNotifierItem', 'Activate', 'ii', 0, 0)

  const [, [, , children]] = (await ask('/Menu', 'GetLayout', 'iias', 0, -1, [])) as [
    number,
    [number, object, Variant<[number, Record<string, Variant>]>[]],
  ]
  const shown = children.map(({ value: [id, { label }] }) => ({ id, label: label?.value }))
  expect(shown.map(({ label }) => label)).toEqual(['Show Main__Window', undefined, 'Quit'])
  for (const { id } of shown) await ask('/Menu', 'Event', 'isvu', id, 'clicked', new Variant('s', ''), 0)
  expect(chosen).toEqual(['icon', 'show'])

  const updated = new Promise(resolve => {
    void onSignal(
      panel,
      { sender: registered[0]!, interface: 'com.canonical.dbusmenu', member: 'LayoutUpdated' },
      resolve,
    ).then(() => tray.setMenu([]))
  })
  await updated
  tray.destroy()
})

test('without a panel, menu items can be chosen by code', () => {
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', 'unix:path=/nowhere')
  const tray = new SystemTray('Nuvra', icon, '', () => null)
  let clicks = 0
  tray.setMenu([{ label: 'Show', click: () => clicks++ }])
  tray.menu()[0]!.click!(null)
  expect(clicks).toBe(1)
  tray.destroy()
})
