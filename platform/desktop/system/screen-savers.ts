import type { Unsubscribe } from '../contract'
import { onSignal, openMessageBus } from './message-bus'

/**
 * Names of the screen savers on the session bus: each desktop has its own. Not all of them tell the login
 * manager that they have locked the screen.
 */
const INTERFACES = ['freedesktop', 'gnome', 'cinnamon', 'mate', 'xfce'].map(name => `org.${name}.ScreenSaver`)

/**
 * Calls `follow` when a screen saver covers the screen, and when it ends. `connection` identifies the screen
 * saver on the message bus.
 */
export async function watchScreenSavers(
  follow: (connection: string, isActive: boolean) => void,
): Promise<Unsubscribe> {
  const bus = await openMessageBus('session')
  if (!bus) return () => {}
  for (const name of INTERFACES) {
    await onSignal(bus, { interface: name, member: 'ActiveChanged' }, ([isActive], { sender = '' }) =>
      follow(sender, isActive === true),
    )
  }
  const ends = { interface: 'org.freedesktop.DBus', member: 'NameOwnerChanged' }
  await onSignal(bus, ends, ([connection, , owner]) => {
    // End the lock of a screen saver that has crashed: it never reports that the screen is free.
    if (owner === '') follow(connection as string, false)
  })
  return () => bus.disconnect()
}
