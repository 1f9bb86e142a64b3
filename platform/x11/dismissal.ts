import x11, { type XEvent } from 'x11'
import { X11Connection } from './connection'
import { changesFocus } from './focus-events'
import { isInsideWayland } from './wayland'

interface InputExtension {
  AllMasterDevices: number
  XISelectEvents(window: number, selection: { deviceId: number; mask: string[] }): void
}

/** Turning the wheel presses these. */
const WHEEL_BUTTONS = [4, 5, 6, 7]

const DEEDS = ['RawKeyPress', 'RawKeyRelease', 'RawButtonPress']

interface Attention {
  /** The user has pressed a mouse button beside the window, has gone elsewhere by the keyboard, or got another window. */
  dismissed(): void
  /** A window on the pointer's way has got the keys, and the pointer is here now. */
  reached(): void
}

/**
 * Follows what the user does while a window is open that has taken the keys, until the returned function is called. Where
 * the focus follows the mouse, the keys go to each window that the pointer passes: that dismisses nothing.
 */
export async function watchDismissal(
  window: number,
  display: string,
  { dismissed, reached }: Attention,
): Promise<() => void> {
  // What a client hears of the mouse is settled once for all of its parts: this takes a connection of its own.
  const connection = await X11Connection.open(display)
  const { client, root } = connection
  const { FocusChange, EnterWindow, SubstructureNotify } = x11.eventMask
  const input = await connection.extension<InputExtension>('xinput')
  /** What came last tells why the keys go. */
  let isPointerMoving = false
  let hasPassed = false

  function setMoving(isMoving: boolean): void {
    isPointerMoving = isMoving
    // One motion says it all, and a mouse reports a thousand a second.
    const mask = isMoving ? DEEDS : [...DEEDS, 'RawMotion']
    input.XISelectEvents(root, { deviceId: input.AllMasterDevices, mask })
  }

  async function isPointerHere(): Promise<boolean> {
    const { child } = await connection.ask<{ child: number }>(reply => client.QueryPointer(root, reply))
    return child === window
  }

  /** A window manager that is late may take them away for a moment. */
  async function hasKeys(): Promise<boolean> {
    const { focus } = await connection.ask<{ focus: number }>(reply => client.GetInputFocus(reply))
    return focus === window
  }

  async function receive(event: XEvent): Promise<void> {
    const { name, detail } = event
    if (name === 'XIRawMotion') setMoving(true)
    else if (name === 'MapNotify' || name.startsWith('XIRaw')) setMoving(false)

    if (name === 'XIRawButtonPress' && !WHEEL_BUTTONS.includes(detail as number)) {
      if (!(await isPointerHere())) dismissed()
    }
    if (name === 'FocusOut' && changesFocus(event)) {
      // There we don't see the presses that land in other applications.
      hasPassed = isPointerMoving && !isInsideWayland()
      if (!hasPassed && !(await hasKeys())) dismissed()
    }
    if (hasPassed && (name === 'FocusOut' || name === 'EnterNotify') && (await isPointerHere())) {
      hasPassed = false
      reached()
    }
  }

  // The connection may end at any moment.
  connection.onEvent(event => void receive(event).catch(() => {}))
  client.ChangeWindowAttributes(window, { eventMask: FocusChange! | EnterWindow! })
  client.ChangeWindowAttributes(root, { eventMask: SubstructureNotify! })
  setMoving(false)
  // The user may have been quicker.
  if (!(await hasKeys())) dismissed()
  return () => connection.close()
}
