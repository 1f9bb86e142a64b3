import type { PowerEvent, Unsubscribe } from '../contract'
import { callMethod, onSignal, openMessageBus } from './message-bus'

const SERVICE = 'org.freedesktop.login1'
const MANAGER = `${SERVICE}.Manager`
const PROPERTIES = 'org.freedesktop.DBus.Properties'

type SessionProperties = Record<string, { value: unknown } | undefined>

interface LoginListener {
  /** Called when the computer goes to sleep, and when it wakes up. */
  tell(event: PowerEvent): void
  /** Called with whether the user's session is locked, and whether the screen shows another session. */
  follow(state: { isLocked?: boolean; isAway?: boolean }): void
}

export async function watchLogin({ tell, follow }: LoginListener): Promise<Unsubscribe> {
  const bus = await openMessageBus('system')
  if (!bus) return () => {}
  const stop = () => bus.disconnect()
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
  if (!path) return stop

  let wasActive = false
  const read = ({ LockedHint, Active }: SessionProperties) => {
    // A display that was started from a text console has a session that is never active. So only a session
    // that has been active before counts as left.
    wasActive ||= Active?.value === true
    follow({
      ...(LockedHint && { isLocked: LockedHint.value === true }),
      ...(Active && { isAway: wasActive && Active.value === false }),
    })
  }
  let isOurs = true
  const changes = { sender: SERVICE, interface: PROPERTIES, member: 'PropertiesChanged', path }
  await onSignal(bus, changes, ([, changed]) => isOurs && read(changed as SessionProperties))
  const [now = {}] = (await callMethod(bus, {
    destination: SERVICE,
    path,
    interface: PROPERTIES,
    member: 'GetAll',
    signature: 's',
    body: [`${SERVICE}.Session`],
  }).catch(() => [])) as SessionProperties[]
  // For a remote login, the login manager may name the user's session at the computer itself. That session
  // has another display, and is ignored.
  isOurs = !now.Display?.value || now.Display.value === process.env.DISPLAY?.replace(/\.\d+$/, '')
  if (isOurs) read(now)
  return stop
}
