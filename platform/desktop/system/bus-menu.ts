import type { Variant } from '@jellybrick/dbus-next'
import type { MenuItem } from '../contract'
import { serveObject } from './bus-service'
import type { MessageBus } from './message-bus'

type Attributes = Record<string, Variant>

export interface ServedMenu {
  changed(): void
}

/**
 * Offers a menu without submenus over the message bus, so that another program can show it: the desktop's
 * panel does so with the menu of a tray icon.
 */
export async function serveMenu(
  bus: MessageBus,
  path: string,
  { menu, choose }: { menu(): MenuItem[]; choose(item: MenuItem): void },
): Promise<ServedMenu> {
  const { Variant } = await import('@jellybrick/dbus-next')
  let revision = 1
  // The id of an item is its index in this list; 0 is the menu itself.
  let items: (MenuItem | null)[] = [null]

  function attributesOf({ type, label = '', enabled = true }: MenuItem): Attributes {
    if (type === 'separator') return { type: new Variant('s', 'separator') }
    return {
      // Double each underscore: a single one would mark the letter that chooses the item.
      label: new Variant('s', label.replaceAll('_', '__')),
      enabled: new Variant('b', enabled),
    }
  }

  const served = await serveObject(bus, path, {
    interface: 'com.canonical.dbusmenu',
    methods: {
      GetLayout: {
        returns: 'u(ia{sv}av)',
        call() {
          const shown = menu()
          items = [null, ...shown]
          const children = shown.map(
            (item, index) => new Variant('(ia{sv}av)', [index + 1, attributesOf(item), []]),
          )
          return [revision, [0, { 'children-display': new Variant('s', 'submenu') }, children]]
        },
      },
      GetGroupProperties: {
        returns: 'a(ia{sv})',
        call: (ids: number[]) => [ids.flatMap(id => (items[id] ? [[id, attributesOf(items[id])]] : []))],
      },
      Event: {
        call(id: number, event: string) {
          const item = items[id]
          if (event === 'clicked' && item && item.enabled !== false) choose(item)
          return []
        },
      },
      AboutToShow: { returns: 'b', call: () => [false] },
    },
    properties: {
      Version: { type: 'u', value: () => 3 },
      Status: { type: 's', value: () => 'normal' },
      TextDirection: { type: 's', value: () => 'ltr' },
      IconThemePath: { type: 'as', value: () => [] },
    },
  })
  return {
    changed() {
      revision += 1
      served.signal('LayoutUpdated', 'ui', revision, 0)
    },
  }
}
