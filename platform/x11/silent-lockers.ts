/// <reference path="./x11.d.ts" />
import { setTimeout as delay } from 'node:timers/promises'
import x11, { type Reply, type XEvent } from 'x11'
import { X11Connection } from './connection'
import { windowManagerOf } from './window-manager'

interface Size {
  width: number
  height: number
}

interface Screen {
  bounds: Size
  /** Number of display pixels per unit of the screen's `bounds`. */
  scaleFactor: number
}

interface FixesExtension {
  GetCursorImage(reply: Reply<{ cursorImage: Buffer }>): void
}

/**
 * Pixels that a screen locker may leave uncovered. Some leave a line free at each side, so that the
 * compositor continues to draw.
 */
const LEFT_OPEN = 2

/**
 * Pauses between the checks whether a window that covers the screen is a screen locker. Lockers grab keyboard
 * and mouse shortly before or after they open the window, as soon as no other program has grabbed them.
 */
const LOOKS_AFTER_MS = [0, 50, 100, 200, 500, 1_000, 2_000]

/** The X server's replies when another program has grabbed a device, or also frozen its events. */
const HELD = [1, 4]
const ASYNCHRONOUS = 1

/**
 * Recognises screen lockers that report nothing to the desktop, such as i3lock. They cover the screen with a
 * window that the window manager doesn't manage, and grab keyboard and mouse. Screenshot tools and large
 * menus do that, too, but they show the pointer. Resolves to a function that stops watching.
 */
export async function watchSilentLockers(
  display: string,
  screens: () => Screen[],
  follow: (locker: string, isLocked: boolean) => void,
): Promise<() => void> {
  const connection = await X11Connection.open(display)
  const fixes = await connection.extension<FixesExtension>('fixes')
  const { client, root } = connection
  const covers = new Set<number>()

  async function isLocker(window: number): Promise<boolean> {
    if ((await windowBelowPointer(connection)) !== window || (await isPointerSeen())) return false
    // This check tries to grab keyboard and mouse, which other programs can notice. So it comes last.
    return (await isKeyboardGrabbed(connection)) && isPointerGrabbed(connection)
  }

  async function isPointerSeen(): Promise<boolean> {
    const { cursorImage } = await connection.ask<{ cursorImage: Buffer }>(reply =>
      fixes.GetCursorImage(reply),
    )
    return cursorImage.some(byte => byte !== 0)
  }

  async function look(window: number): Promise<void> {
    if (!(await isCover(connection, window, screens()))) return
    covers.add(window)
    for (const pause of LOOKS_AFTER_MS) {
      await delay(pause, undefined, { ref: false })
      if (!covers.has(window)) return
      if (await isLocker(window)) return follow(nameOf(window), true)
    }
  }

  function forget(window: number): void {
    if (covers.delete(window)) follow(nameOf(window), false)
  }

  client.ChangeWindowAttributes(root, { eventMask: x11.eventMask.SubstructureNotify! })
  connection.onEvent(({ name, wid }: XEvent) => {
    // Errors are ignored: the window may close before it is examined.
    if (name === 'MapNotify') look(wid as number).catch(() => {})
    if (name === 'UnmapNotify' || name === 'DestroyNotify') forget(wid as number)
  })
  // The screen may already be locked, so examine the windows that are open now.
  const { children } = await connection.ask<{ children: number[] }>(reply => client.QueryTree(root, reply))
  for (const window of children) look(window).catch(() => {})
  return () => connection.close()
}

/**
 * Whether the screen may be locked: the keyboard is grabbed, or a window covers the screen. Some lockers
 * release the keyboard to ask for the password, but still cover the screen.
 */
export async function mayBeLocked(connection: X11Connection, screens: Screen[]): Promise<boolean> {
  if (await isKeyboardGrabbed(connection)) return true
  const window = await windowBelowPointer(connection)
  return window !== 0 && isCover(connection, window, screens)
}

async function isCover(connection: X11Connection, window: number, screens: Screen[]): Promise<boolean> {
  const { client } = connection
  const { width, height } = await connection.ask<Size>(reply => client.GetGeometry(window, reply))
  const fillsScreen = screens.some(
    ({ bounds, scaleFactor }) =>
      width >= Math.floor(bounds.width * scaleFactor) - LEFT_OPEN &&
      height >= Math.floor(bounds.height * scaleFactor) - LEFT_OPEN,
  )
  if (!fillsScreen) return false
  const { overrideRedirect } = await connection.ask<{ overrideRedirect: number }>(reply =>
    client.GetWindowAttributes(window, reply),
  )
  // The window manager's own windows don't count, such as the frame of a film in full screen.
  return overrideRedirect === 1 && !isOfSameProgram(connection, window, await windowManagerOf(connection))
}

async function windowBelowPointer(connection: X11Connection): Promise<number> {
  const { client, root } = connection
  const { child } = await connection.ask<{ child: number }>(reply => client.QueryPointer(root, reply))
  return child
}

const nameOf = (window: number) => `window ${window}`

function isOfSameProgram({ display }: X11Connection, one: number, other: number): boolean {
  return (one & ~display.resource_mask) === (other & ~display.resource_mask)
}

/**
 * Whether another program has grabbed the keyboard. The X server reports that only to a program that tries to
 * grab it, too: this function releases its own grab immediately, so that no key is lost.
 */
async function isKeyboardGrabbed(connection: X11Connection): Promise<boolean> {
  const { client, root } = connection
  const answer = connection.ask<number>(reply =>
    client.GrabKeyboard(root, 0, 0, ASYNCHRONOUS, ASYNCHRONOUS, reply),
  )
  client.UngrabKeyboard(0)
  return HELD.includes(await answer)
}

/** Whether another program has grabbed the mouse. Tries to grab it for a moment, like `isKeyboardGrabbed`. */
async function isPointerGrabbed(connection: X11Connection): Promise<boolean> {
  const { client, root } = connection
  const answer = connection.ask<number>(reply =>
    client.GrabPointer(root, 0, 0, ASYNCHRONOUS, ASYNCHRONOUS, 0, 0, 0, reply),
  )
  client.UngrabPointer(0)
  return HELD.includes(await answer)
}
