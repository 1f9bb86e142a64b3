import type { PowerEvent } from '../contract'
import { callMethod, type MessageBus, onSignal, openMessageBus } from './message-bus'

const SERVICE = 'org.freedesktop.login1'
const MANAGER = `${SERVICE}.Manager`

/** Tells when the machine sleeps and wakes, and when the user's session is locked and unlocked. */
export async function watchLogin(tell: (event: PowerEvent) => void): Promise<MessageBus | null> {
  const bus = await openMessageBus('system')
  if (!bus) return null
  await onSignal(bus, { sender: SERVICE, interface: MANAGER, member: 'PrepareForSleep' }, ([isGoing]) =>
    tell(isGoing ? 'suspend' : 'resume'),
  )
  const session = await callMethod(bus, {
    destination: SERVICE,
    path: '/org/freedesktop/login1',
    interface: MANAGER,
    member: 'GetSession',
    signature: 's',
    body: [process.env.XDG_SESSION_ID ?? 'auto'],
  }).catch(() => [])
  const path = session[0] as string | undefined
  if (!path) return bus
  const changes = {
    sender: SERVICE,
    interface: 'org.freedesktop.DBus.Properties',
    member: 'PropertiesChanged',
  }
  await onSignal(bus, { ...changes, path }, ([, changed]) => {
    const { LockedHint } = changed as Record<string, { value: unknown }>
    if (LockedHint) tell(LockedHint.value ? 'lock-screen' : 'unlock-screen')
  })
  return bus
}
