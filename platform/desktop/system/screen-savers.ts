import type { Unsubscribe } from '../contract'
import { onSignal, openMessageBus } from './message-bus'

/** Each desktop has its own. Not all of them tell the login manager that they have locked the screen. */
const INTERFACES = ['freedesktop', 'gnome', 'cinnamon', 'mate', 'xfce'].map(name => `org.${name}.ScreenSaver`)

/** Tells which connection to the bus says that the screen is covered, or open again. */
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
    // One that has crashed never says that the screen is open.
    if (owner === '') follow(connection as string, false)
  })
  return () => bus.disconnect()
}
