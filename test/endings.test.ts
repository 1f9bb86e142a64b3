import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { readlink } from 'node:fs/promises'
import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchApplication } from '../platform/virtual-desktop/application'
import { VirtualDesktop } from '../platform/virtual-desktop/virtual-desktop'
import { waitUntil } from '../platform/virtual-desktop/wait-until'

let desktop: VirtualDesktop
beforeAll(async () => {
  desktop = await VirtualDesktop.start()
})
afterAll(() => desktop.stop())

/**
 * Lists the running programs of the application. All of them have its data folder in their command line or
 * environment.
 */
async function programsOf(userData: string): Promise<string[]> {
  const lines = (await desktop.run('ps', 'axeww', '-o', 'args=')).split('\n')
  return lines.filter(line => line.includes(userData))
}

const hasWindow = async () => (await desktop.visibleWindows()).some(({ title }) => title === 'Nuvra')

test.each([
  ['Ctrl+C', 'SIGINT'],
  ['a crash', 'SIGKILL'],
] as const)('after %s, no process is left and the application can start again', async (_name, signal) => {
  const { userData, process: application } = launchApplication(desktop)
  await waitUntil('the main window is on the screen', hasWindow)
  await waitUntil('the runtime program runs', async () =>
    (await programsOf(userData)).some(line => line.startsWith('nuv-runtime')),
  )
  const socket = await readlink(path.join(userData, 'browser/SingletonSocket'))
  const exited = once(application, 'exit')
  application.kill(signal)
  expect(await exited).toEqual(signal === 'SIGINT' ? [0, null] : [null, signal])
  await waitUntil('all its programs have ended', async () => !(await programsOf(userData)).length)
  expect(existsSync(path.dirname(socket))).toBe(false)

  const again = launchApplication(desktop, { userData })
  await waitUntil('the main window is back', hasWindow)
  const quit = once(again.process, 'exit')
  again.process.kill('SIGTERM')
  expect(await quit).toEqual([0, null])
})
