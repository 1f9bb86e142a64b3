import type { Unsubscribe } from '../contract'
import { callMethod, openMessageBus } from './message-bus'

const SERVICE = 'org.gnome.SessionManager'
const LOGGING_OUT = 1

/**
 * GNOME, MATE and Cinnamon ask their user before they end the session, and name the program and its reason. Others end it
 * whatever a program says.
 */
export function holdSession(name: string, reason: string): Unsubscribe {
  const bus = openMessageBus('session')
  void bus.then(async bus => {
    if (!bus) return
    await callMethod(bus, {
      destination: SERVICE,
      path: '/org/gnome/SessionManager',
      interface: SERVICE,
      member: 'Inhibit',
      signature: 'susu',
      body: [name, 0, reason, LOGGING_OUT],
    }).catch(() => {})
  })
  // It lasts as long as the connection.
  return () => void bus.then(bus => bus?.disconnect())
}
