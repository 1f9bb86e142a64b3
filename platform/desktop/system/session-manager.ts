import type { Unsubscribe } from '../contract'
import { callMethod, openMessageBus, type RemoteMethod, WITHOUT_STARTING_IT } from './message-bus'

const SESSION_MANAGER = 'org.gnome.SessionManager'
const SCREEN_SAVER = 'org.freedesktop.ScreenSaver'
const LOGGING_OUT = 1

/**
 * Asks the desktop not to end the session without asking the user. GNOME, MATE and Cinnamon then show the
 * program and its reason. Other desktops end the session anyway.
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

/** Prevents the desktop from locking the screen while the user speaks without touching keyboard or mouse. */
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
  // Close this connection to the message bus to allow screen locks, or the end of the session, again.
  return () => void bus.then(bus => bus?.disconnect())
}
