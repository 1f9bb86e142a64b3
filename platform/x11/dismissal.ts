import x11, { type XEvent } from 'x11'
import { X11Connection } from './connection'
import { changesFocus } from './focus-events'
import { isInsideWayland } from './wayland'

interface InputExtension {
  AllMasterDevices: number
  XISelectEvents(window: number, selection: { deviceId: number; mask: string[] }): void
}

/** X11 reports turns of the mouse wheel as presses of these buttons. */
const WHEEL_BUTTONS = [4, 5, 6, 7]

const KEYS_AND_CLICKS = ['RawKeyPress', 'RawKeyRelease', 'RawButtonPress']

interface Attention {
  /**
   * Called when the user clicks outside the window, switches to another window by the keyboard, or gets a new
   * window that takes the focus.
   */
  dismissed(): void
  /** Called when the pointer arrives at the window after other windows on its way have taken the focus. */
  reached(): void
}

/**
 * Watches whether the user turns away from an open window that has taken the keyboard focus. Resolves to a
 * function that stops watching. Where the focus follows the mouse, each window that the pointer passes gets
 * the focus: that doesn't count as turning away.
 */
export async function watchDismissal(
  window: number,
  display: string,
  { dismissed, reached }: Attention,
): Promise<() => void> {
  // Each connection has one set of raw input events that it gets. On a shared connection, this code would
  // replace the set of other code, so open another one.
  const connection = await X11Connection.open(display)
  const { client, root } = connection
  const { FocusChange, EnterWindow, SubstructureNotify } = x11.eventMask
  const input = await connection.extension<InputExtension>('xinput')
  /** Whether the mouse has moved since the last key, click or new window: tells why the focus is lost. */
  let isPointerMoving = false
  let hasPassed = false

  function setMoving(isMoving: boolean): void {
    isPointerMoving = isMoving
    // After a mouse movement, ignores others until the next key or click: a mouse sends a thousand a second.
    const mask = isMoving ? KEYS_AND_CLICKS : [...KEYS_AND_CLICKS, 'RawMotion']
    input.XISelectEvents(root, { deviceId: input.AllMasterDevices, mask })
  }

  async function isPointerHere(): Promise<boolean> {
    const { child } = await connection.ask<{ child: number }>(reply => client.QueryPointer(root, reply))
    return child === window
  }

  /** Whether the window has the keyboard focus. A slow window manager may take it away only for a moment. */
  async function hasFocus(): Promise<boolean> {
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
      // On Wayland, input to other applications isn't reported: each loss of the focus counts as dismissal.
      hasPassed = isPointerMoving && !isInsideWayland()
      if (!hasPassed && !(await hasFocus())) dismissed()
    }
    if (hasPassed && (name === 'FocusOut' || name === 'EnterNotify') && (await isPointerHere())) {
      hasPassed = false
      reached()
    }
  }

  // Errors are ignored: requests fail when the connection is closed meanwhile.
  connection.onEvent(event => void receive(event).catch(() => {}))
  client.ChangeWindowAttributes(window, { eventMask: FocusChange! | EnterWindow! })
  client.ChangeWindowAttributes(root, { eventMask: SubstructureNotify! })
  setMoving(false)
  // Checks the focus now, because the user may have left the window before this code began to listen.
  if (!(await hasFocus())) dismissed()
  return () => connection.close()
}
