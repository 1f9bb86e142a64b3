import { setTimeout as delay } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { VirtualDesktop } from '../virtual-desktop/virtual-desktop'
import { X11Connection } from './connection'
import { watchSilentLockers } from './silent-lockers'

const SIZE = { width: 1280, height: 800 }
/** Within this time, a screen locker is recognised even on a slow machine. */
const LONG_ENOUGH_MS = 500

let desktop: VirtualDesktop
beforeAll(async () => {
  desktop = await VirtualDesktop.start(SIZE)
})
afterAll(() => desktop.stop())

/** Covers the screen and grabs keyboard and mouse, like a screenshot tool in which the user marks an area. */
async function markPartOfScreen(): Promise<void> {
  const connection = await X11Connection.open(desktop.environment.DISPLAY)
  const { client, root } = connection
  const window = client.AllocID()
  client.CreateWindow(window, root, 0, 0, SIZE.width, SIZE.height, 0, 0, 1, 0, { overrideRedirect: 1 })
  client.MapWindow(window)
  await connection.ask(reply => client.GrabKeyboard(window, 0, 0, 1, 1, reply))
  await connection.ask(reply => client.GrabPointer(window, 0, 0, 1, 1, 0, 0, 0, reply))
  await delay(LONG_ENOUGH_MS)
  connection.close()
}

test('a screen locker that reports nothing is recognised, and a screenshot tool is not taken for one', async () => {
  const told: boolean[] = []
  const screens = () => [{ bounds: SIZE, scaleFactor: 1 }]
  const stop = await watchSilentLockers(desktop.environment.DISPLAY!, screens, (_, isLocked) => {
    told.push(isLocked)
  })
  await markPartOfScreen()
  expect(told).not.toContain(true)

  const locker = desktop.launch('i3lock', ['--nofork'])
  await expect.poll(() => told.at(-1)).toBe(true)
  locker.kill()
  await expect.poll(() => told.at(-1)).toBe(false)
  stop()
})
