import type { Unsubscribe } from '../contract'
import { callMethod, openMessageBus, type RemoteMethod, WITHOUT_STARTING_IT } from './message-bus'

const SESSION_MANAGER = 'org.gnome.SessionManager'
const SCREEN_SAVER = 'org.freedesktop.ScreenSaver'
const LOGGING_OUT = 1

/**
 * GNOME, MATE and Cinnamon ask their user before they end the session, and name the program and its reason. Others end it
 * whatever a program says.
 */
export function holdSession(name: string, reason: string): Unsubscribe {
  return inhibit({
    destination: SESSION_MANAGER,
    path: '/org/gnome/SessionManager',
    interface: SESSION_MANAGER,
    signature: 'susu',
    body: [name, 0, reason, LOGGING_OUT],
  })
}

/** Who speaks and touches nothing would be taken for gone, and the screen be locked. */
export function keepScreenOpen(name: string, reason: string): Unsubscribe {
  return inhibit({
    destination: SCREEN_SAVER,
    path: '/org/freedesktop/ScreenSaver',
    interface: SCREEN_SAVER,
    flags: WITHOUT_STARTING_IT,
    signature: 'ss',
    body: [name, reason],
  })
}

function inhibit(request: Omit<RemoteMethod, 'member'>): Unsubscribe {
  const bus = openMessageBus('session')
  void bus.then(async bus => {
    if (bus) await callMethod(bus, { ...request, member: 'Inhibit' }).catch(() => {})
  })
  // It lasts as long as the connection.
  return () => void bus.then(bus => bus?.disconnect())
}
