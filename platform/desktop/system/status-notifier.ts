import { readFile } from 'node:fs/promises'
import type { MenuItem } from '../contract'
import { serveMenu } from './bus-menu'
import { serveObject } from './bus-service'
import { callMethod, onSignal, openMessageBus } from './message-bus'

const WATCHER = 'org.kde.StatusNotifierWatcher'
const ITEM_PATH = '/StatusNotifierItem'
const MENU_PATH = '/Menu'

export interface TrayContent {
  name: string
  icon: string
  tooltip(): string
  menu(): MenuItem[]
  activate(): void
  choose(item: MenuItem): void
}

export interface ShownTray {
  tooltipChanged(): void
  menuChanged(): void
  remove(): void
}

/** Shows an icon in the desktop's panel, also in one that starts later; `null` without a session bus. */
export async function showTray(content: TrayContent): Promise<ShownTray | null> {
  const picture = await toPixels(await readFile(content.icon))
  const bus = await openMessageBus('session')
  if (!bus) return null
  const menu = await serveMenu(bus, MENU_PATH, content)
  const activate = {
    call() {
      content.activate()
      return []
    },
  }
  const item = await serveObject(bus, ITEM_PATH, {
    interface: 'org.kde.StatusNotifierItem',
    methods: {
      Activate: activate,
      SecondaryActivate: activate,
      ContextMenu: { call: () => [] },
      Scroll: { call: () => [] },
    },
    properties: {
      Category: { type: 's', value: () => 'ApplicationStatus' },
      Id: { type: 's', value: () => content.name },
      Title: { type: 's', value: () => content.name },
      Status: { type: 's', value: () => 'Active' },
      IconName: { type: 's', value: () => '' },
      IconPixmap: { type: 'a(iiay)', value: () => [picture] },
      ToolTip: { type: '(sa(iiay)ss)', value: () => ['', [], content.tooltip(), ''] },
      ItemIsMenu: { type: 'b', value: () => false },
      Menu: { type: 'o', value: () => MENU_PATH },
    },
  })

  const register = () =>
    callMethod(bus, {
      destination: WATCHER,
      path: '/StatusNotifierWatcher',
      interface: WATCHER,
      member: 'RegisterStatusNotifierItem',
      signature: 's',
      body: [bus.name],
    }).catch(() => {
      // Errors are ignored: there is no panel at the moment. The next one that starts gets the icon.
    })
  const owners = {
    sender: 'org.freedesktop.DBus',
    interface: 'org.freedesktop.DBus',
    member: 'NameOwnerChanged',
  }
  await onSignal(bus, owners, ([name, , owner]) => {
    if (name === WATCHER && owner) void register()
  })
  await register()

  return {
    tooltipChanged: () => item.signal('NewToolTip'),
    menuChanged: () => menu.changed(),
    // Close the connection to the bus: the panel then removes the icon.
    remove: () => bus.disconnect(),
  }
}

/** Decodes a PNG into pixels whose first byte is the opacity, as panels expect it. */
async function toPixels(file: Buffer): Promise<[width: number, height: number, pixels: Buffer]> {
  const { PNG } = await import('pngjs')
  const { width, height, data } = PNG.sync.read(file)
  const pixels = Buffer.alloc(data.length)
  for (let offset = 0; offset < data.length; offset += 4) {
    pixels[offset] = data[offset + 3]!
    data.copy(pixels, offset + 1, offset, offset + 3)
  }
  return [width, height, pixels]
}
