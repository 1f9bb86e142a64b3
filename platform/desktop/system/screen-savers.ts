import type { Unsubscribe } from '../contract'
import { onSignal, openMessageBus } from './message-bus'

/** One for each desktop. Not all of them tell the login manager that they have locked the screen. */
const SERVICES = ['freedesktop', 'gnome', 'cinnamon', 'mate', 'xfce'].map(name => `org.${name}.ScreenSaver`)

export async function watchScreenSavers(
  follow: (service: string, isActive: boolean) => void,
): Promise<Unsubscribe> {
  const bus = await openMessageBus('session')
  if (!bus) return () => {}
  for (const service of SERVICES) {
    await onSignal(bus, { interface: service, member: 'ActiveChanged' }, ([isActive]) =>
      follow(service, isActive === true),
    )
  }
  const ends = { interface: 'org.freedesktop.DBus', member: 'NameOwnerChanged' }
  await onSignal(bus, ends, ([name, , owner]) => {
    // One that has crashed never says that the screen is open.
    if (owner === '' && SERVICES.includes(name as string)) follow(name as string, false)
  })
  return () => bus.disconnect()
}
