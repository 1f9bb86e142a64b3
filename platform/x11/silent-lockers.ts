/// <reference path="./x11.d.ts" />
import { setTimeout as delay } from 'node:timers/promises'
import x11, { type XEvent } from 'x11'
import { X11Connection } from './connection'
import { windowManagerOf } from './window-manager'

interface Size {
  width: number
  height: number
}

/** `scaleFactor` is how many pixels of the display make one of the bounds. */
type Screens = () => { bounds: Size; scaleFactor: number }[]

/** They take keyboard and mouse shortly before or after they cover the screen, as soon as nobody else holds them. */
const LOOKS_AFTER_MS = [0, 50, 100, 200, 500, 1_000, 2_000]
/** A menu that was open above a picture of the desktop looked like one, and is closed soon. */
const LOOK_AGAIN_MS = 1_000
/** By another program, which may also hold back what comes from them. */
const HELD = [1, 4]
const ASYNCHRONOUS = 1

/**
 * Lockers such as i3lock tell nobody. But they cover the screen with a window that the window manager doesn't know, and hold
 * keyboard and mouse. Gives the function that ends the watch.
 */
export async function watchSilentLockers(
  display: string,
  screens: Screens,
  follow: (isLocked: boolean) => void,
): Promise<() => void> {
  const connection = await X11Connection.open(display)
  const { client, root } = connection
  const covers = new Set<number>()
  let locker: number | null = null

  async function isCover(window: number): Promise<boolean> {
    const { width, height } = await connection.ask<Size>(reply => client.GetGeometry(window, reply))
    const fillsScreen = screens().some(
      ({ bounds, scaleFactor }) =>
        width >= Math.floor(bounds.width * scaleFactor) && height >= Math.floor(bounds.height * scaleFactor),
    )
    // The frame of a film, for one, belongs to the window manager.
    return fillsScreen && !isOfSameProgram(connection, window, await windowManagerOf(connection))
  }

  /** Whoever holds them notices that they are asked for: only the window below the pointer is worth that. */
  async function isLocker(window: number): Promise<boolean> {
    const { child } = await connection.ask<{ child: number }>(reply => client.QueryPointer(root, reply))
    return child === window && areInputsHeld(connection)
  }

  async function look(window: number): Promise<void> {
    if (!(await isCover(window))) return
    covers.add(window)
    for (const pause of LOOKS_AFTER_MS) {
      await delay(pause, undefined, { ref: false })
      if (locker || !covers.has(window)) return
      if (await isLocker(window)) return holdFor(window)
    }
  }

  async function holdFor(window: number): Promise<void> {
    locker = window
    follow(true)
    while (locker === window) {
      await delay(LOOK_AGAIN_MS, undefined, { ref: false })
      if (!(await areInputsHeld(connection))) forget(window)
    }
  }

  function forget(window: number): void {
    covers.delete(window)
    if (locker !== window) return
    locker = null
    follow(false)
  }

  client.ChangeWindowAttributes(root, { eventMask: x11.eventMask.SubstructureNotify! })
  connection.onEvent(({ name, wid, overrideRedirect }: XEvent) => {
    // It may be gone before it is looked at.
    if (name === 'MapNotify' && overrideRedirect) look(wid as number).catch(() => {})
    if (name === 'UnmapNotify' || name === 'DestroyNotify') forget(wid as number)
  })
  // The screen may be locked already.
  const { children } = await connection.ask<{ children: number[] }>(reply => client.QueryTree(root, reply))
  for (const window of children) look(window).catch(() => {})
  return () => connection.close()
}

/** The server tells only whoever wants to hold them, too. They are given back in the same moment, so that no key is lost. */
async function areInputsHeld(connection: X11Connection): Promise<boolean> {
  const { client, root } = connection
  const keyboard = connection.ask<number>(reply =>
    client.GrabKeyboard(root, 0, 0, ASYNCHRONOUS, ASYNCHRONOUS, reply),
  )
  client.UngrabKeyboard(0)
  if (!HELD.includes(await keyboard)) return false
  const pointer = connection.ask<number>(reply =>
    client.GrabPointer(root, 0, 0, ASYNCHRONOUS, ASYNCHRONOUS, 0, 0, 0, reply),
  )
  client.UngrabPointer(0)
  return HELD.includes(await pointer)
}

function isOfSameProgram({ display }: X11Connection, one: number, other: number): boolean {
  return (one & ~display.resource_mask) === (other & ~display.resource_mask)
}
