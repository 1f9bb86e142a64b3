import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { PNG } from 'pngjs'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { VirtualDesktop } from '../../virtual-desktop/virtual-desktop'
import { createSystemServices, type SystemServices } from '.'

let desktop: VirtualDesktop
let system: SystemServices

beforeAll(async () => {
  desktop = await VirtualDesktop.start()
  for (const [name, value] of Object.entries(desktop.environment)) vi.stubEnv(name, value)
  system = create(desktop.environment.DISPLAY!)
})
afterAll(async () => {
  await system.close()
  vi.unstubAllEnvs()
  await desktop.stop()
})

function create(display: string | null): SystemServices {
  return createSystemServices({
    name: 'Nuvra',
    resources: '/resources',
    display,
    focusedWindow: () => null,
    popUps: { popUp() {}, preparePopUp() {} },
  })
}

test('folders are named as the desktop specifies, and asking for a path creates no folder', () => {
  const { app } = create(null)
  const config = desktop.environment.XDG_CONFIG_HOME!
  expect(app.folder('app-data')).toBe(config)
  expect(app.folder('user-data')).toBe(path.join(config, 'Nuvra'))
  app.setUserDataFolder(path.join(desktop.folder, 'elsewhere'))
  expect(app.folder('logs')).toBe(path.join(desktop.folder, 'elsewhere', 'logs'))
  expect(app.folder('resources')).toBe('/resources')
  vi.stubEnv('XDG_CONFIG_HOME', 'relative')
  expect(app.folder('app-data')).toBe(path.join(desktop.folder, '.config'))
  vi.stubEnv('XDG_CONFIG_HOME', config)
  expect(existsSync(app.folder('user-data'))).toBe(false)

  expect(app.folder('desktop')).toBe(desktop.folder)
  mkdirSync(path.join(desktop.folder, 'Schreibtisch'))
  mkdirSync(config, { recursive: true })
  writeFileSync(path.join(config, 'user-dirs.dirs'), '# mine\nXDG_DESKTOP_DIR="$HOME/Schreibtisch"\n')
  expect(app.folder('desktop')).toBe(path.join(desktop.folder, 'Schreibtisch'))
})

test('shortcuts work while an editor has the focus, and text can be copied and pasted there', async () => {
  await system.start()
  expect(system.screen.displays()[0]?.bounds.width).toBe(1280)
  let presses = 0
  const { shortcuts, clipboard } = system
  expect(shortcuts.register('Control+Alt+D', () => presses++)).toBe(true)
  expect(shortcuts.register('CommandOrControl+Alt+D', () => {})).toBe(false)
  expect(['Fn', 'nonsense+', 'Fn+A'].map(keys => shortcuts.register(keys, () => {}))).toEqual([
    false,
    false,
    false,
  ])

  const editor = await desktop.openEditor('Grüße')
  await expect
    .poll(async () => {
      await desktop.press('ctrl+alt+d')
      return presses
    })
    .toBeGreaterThan(0)
  await desktop.press('ctrl+a', 'ctrl+c')
  await expect.poll(() => clipboard.readText()).toBe('Grüße')
  await clipboard.writeText('你好')
  await desktop.press('ctrl+v')
  await editor.waitForText('你好')
  shortcuts.unregisterAll()
})

test.each(['on a display', 'without one'])(
  'the clipboard holds text, HTML and a picture together %s',
  async place => {
    const { clipboard } = place === 'without one' ? create(null) : system
    const png = Uint8Array.from(PNG.sync.write(new PNG({ width: 2, height: 2 })))
    await clipboard.write({ text: 'two', html: '<i>two</i>', png })
    expect(await clipboard.readText()).toBe('two')
    expect(await clipboard.readHtml()).toBe('<i>two</i>')
    expect(await clipboard.readPng()).toEqual(png)
    const everything = await clipboard.readAll()
    await clipboard.writeText('other')
    expect(await clipboard.readPng()).toBeNull()
    await clipboard.writeAll(everything)
    expect(await clipboard.readHtml()).toBe('<i>two</i>')
  },
)
