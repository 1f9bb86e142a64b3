/// <reference path="./x11.d.ts" />
import { setTimeout as delay } from 'node:timers/promises'
import x11, { type Reply, type XEvent } from 'x11'
import { X11Connection } from './connection'
import { isKeyboardHeld, isPointerHeld } from './held-inputs'
import { windowManagerOf } from './window-manager'

interface Size {
  width: number
  height: number
}

interface Screen {
  bounds: Size
  /** How many pixels of the display make one of the bounds. */
  scaleFactor: number
}

interface FixesExtension {
  GetCursorImage(reply: Reply<{ cursorImage: Buffer }>): void
}

/** Some leave a line open at each side, so that the compositor goes on drawing. */
const LEFT_OPEN = 2

/** They take keyboard and mouse shortly before or after they cover the screen, as soon as nobody else holds them. */
const LOOKS_AFTER_MS = [0, 50, 100, 200, 500, 1_000, 2_000]

/**
 * Lockers such as i3lock tell nobody. But they cover the screen with a window that the window manager doesn't know, and hold
 * keyboard and mouse. So does a program in which one marks a part of the screen, or a large menu; but those show the pointer.
 * Gives the function that ends the watch.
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
    // Whoever holds them notices that they are asked for, so this comes last.
    return (await isKeyboardHeld(connection)) && isPointerHeld(connection)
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
    // It may be gone before it is looked at.
    if (name === 'MapNotify') look(wid as number).catch(() => {})
    if (name === 'UnmapNotify' || name === 'DestroyNotify') forget(wid as number)
  })
  // The screen may be locked already.
  const { children } = await connection.ask<{ children: number[] }>(reply => client.QueryTree(root, reply))
  for (const window of children) look(window).catch(() => {})
  return () => connection.close()
}

/** Each locker holds the keyboard. One that gives it up to ask for the password still covers the screen. */
export async function mayBeLocked(connection: X11Connection, screens: Screen[]): Promise<boolean> {
  if (await isKeyboardHeld(connection)) return true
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
  // The frame of a film, for one, belongs to the window manager.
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
