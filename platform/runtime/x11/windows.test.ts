import { afterAll, beforeAll, expect, test } from 'vitest'
import { VirtualDesktop } from '../../virtual-desktop/virtual-desktop'
import { waitUntil } from '../../virtual-desktop/wait-until'
import { X11Connection } from '../../x11/connection'
import { Windows } from './windows'

const STRING = 31
const WM_CLASS = 67

let desktop: VirtualDesktop
let connection: X11Connection

beforeAll(async () => {
  desktop = await VirtualDesktop.start()
  connection = await X11Connection.open(desktop.environment.DISPLAY)
})
afterAll(async () => {
  connection.close()
  await desktop.stop()
})

function openWindow(parent: number, name: string): number {
  const { client } = connection
  const id = client.AllocID()
  client.CreateWindow(id, parent, 0, 0, 100, 100, 0, 0, 1, 0, {})
  client.ChangeProperty(0, id, WM_CLASS, STRING, 8, `${name}\0${name}\0`)
  client.MapWindow(id)
  return id
}

test('an application is found and activated even when a named part of its window has the focus', async () => {
  const window = openWindow(connection.root, 'editor')
  const part = openWindow(window, 'part-for-keys')
  const windows = await Windows.open(connection)
  const found = await waitUntil('the window manager has it', async () => {
    // Shows the window repeatedly, because a window manager that has only just started can miss it.
    connection.client.MapWindow(window)
    const application = await windows.find(window)
    return application?.isManaged && application
  })
  connection.client.SetInputFocus(part, 1)
  expect((await windows.focused())?.names).toContain('editor')
  expect(await windows.activate(found)).toBe(true)

  // Gives the focus to the root window, as some window managers do where the focus follows the mouse.
  connection.client.SetInputFocus(connection.root, 1)
  desktop.windowManager.kill('SIGSTOP')
  const isActive = await windows.activate(found)
  desktop.windowManager.kill('SIGCONT')
  expect(isActive, 'although the window manager does nothing').toBe(true)
})

test('a window that the window manager no longer manages counts as an overlay', async () => {
  const { client, root } = connection
  const id = client.AllocID()
  client.CreateWindow(id, root, 0, 0, 100, 100, 0, 0, 1, 0, { overrideRedirect: 1 })
  const [state, withdrawn] = [await connection.atom('WM_STATE'), Buffer.alloc(8)]
  client.ChangeProperty(0, id, state, state, 32, withdrawn)
  const windows = await Windows.open(connection)
  expect(await windows.find(id)).toMatchObject({ isManaged: false })
})
