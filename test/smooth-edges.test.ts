import { afterAll, beforeAll, expect, test } from 'vitest'
import type { AppWindow } from '../platform/desktop/contract'
import { VirtualDesktop } from '../platform/virtual-desktop/virtual-desktop'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import { TestShell } from './support/test-shell'

const RADIUS = 20
const GREEN = '#008000'

let screen: VirtualDesktop
let shell: TestShell
beforeAll(async () => {
  screen = await VirtualDesktop.start({ windowManager: 'openbox' })
  shell = await TestShell.start({ display: screen.environment.DISPLAY })
})
afterAll(async () => {
  await shell?.stop()
  await screen.stop()
})

async function openOverlay(): Promise<AppWindow> {
  const place = { x: 100, y: 100, width: 200, height: 100 }
  const overlay = await shell.open({ ...place, frame: false, transparent: true, alwaysOnTop: true })
  overlay.setShape([{ x: 0, y: 0, width: 200, height: 100, radius: { top: RADIUS, bottom: RADIUS } }])
  overlay.showInactive()
  await waitUntil('the overlay is seen', async () => (await screen.colorAt(200, 101)) === GREEN)
  return overlay
}

/** Whether the rounded corner of the overlay is smooth, which shows in mixed colours along its edge. */
async function hasSmoothCorner(): Promise<boolean> {
  const ground = await screen.colorAt(90, 90)
  const line = await Promise.all(
    Array.from({ length: RADIUS }, (_, column) => screen.colorAt(100 + column, 101)),
  )
  expect(line[0], 'the corner is cut off').toBe(ground)
  return line.some(color => color !== ground && color !== GREEN)
}

test('overlays have smooth edges as long as a compositor is running', async () => {
  const early = await openOverlay()
  expect(await hasSmoothCorner()).toBe(false)

  const isOutdated = new Promise<void>(resolve => early.onOutdated(resolve))
  const compositor = screen.launch('picom', ['--backend', 'xrender'])
  await isOutdated
  early.destroy()
  await openOverlay()
  await waitUntil('the edges of the overlay are smooth', hasSmoothCorner)

  compositor.kill()
  await waitUntil('the edges of the overlay are cut', async () => !(await hasSmoothCorner()))
})
