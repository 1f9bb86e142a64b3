/*
 * Exercises KeyGrabs against an X server on a virtual desktop, with two connections that act as
 * two competing programs. The tests share the desktop, the connections and both KeyGrabs, so a
 * grab or a keyboard layout outlasts the test that set it unless it is undone. Key events and
 * layout changes arrive asynchronously, so many results are polled.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { parseHotkey } from '#shared/hotkeys/grammar'
import { VirtualDesktop } from '../virtual-desktop/virtual-desktop'
import { X11Connection } from './connection'
import { KeyGrabs } from './key-grabs'

let desktop: VirtualDesktop
let connections: X11Connection[]
let mine: KeyGrabs
let theirs: KeyGrabs

beforeAll(async () => {
  desktop = await VirtualDesktop.start()
  const open = () => X11Connection.open(desktop.environment.DISPLAY)
  connections = await Promise.all([open(), open()])
  mine = await KeyGrabs.open(connections[0]!)
  theirs = await KeyGrabs.open(connections[1]!)
})
afterAll(async () => {
  for (const connection of connections) connection.close()
  await desktop.stop()
})

test('a grabbed hotkey is reported and not typed into the editor, whatever the state of Caps Lock and Num Lock', async () => {
  const editor = await desktop.openEditor()
  const pressed: string[] = []
  for (const name of ['Ctrl+Alt+D', 'F9', '1'])
    expect(await mine.grab(parseHotkey(name), () => pressed.push(name))).toBe(true)

  await desktop.press('ctrl+alt+d', 'F9', '1', 'd', '2')
  // Starting with both locks off, Ctrl+Alt+D comes with Num Lock on, 1 with both on, and F9 with
  // only Caps Lock on. Each lock key is pressed twice, which restores its state.
  await desktop.press('Num_Lock', 'ctrl+alt+d', 'Caps_Lock', '1', 'Num_Lock', 'F9', 'Caps_Lock')
  await expect.poll(() => pressed).toEqual(['Ctrl+Alt+D', 'F9', '1', 'Ctrl+Alt+D', '1', 'F9'])
  await editor.waitForText('d2')

  mine.releaseAll()
  await desktop.press('1')
  await editor.waitForText('d21')
  expect(pressed).toHaveLength(6)
})

test('a key that is held down is reported once', async () => {
  let presses = 0
  await mine.grab(parseHotkey('F8'), () => presses++)
  await mine.grab(parseHotkey('F7'), () => presses++)
  // F8 is still down, so these releases come from key repeat. By the third one, three presses have
  // arrived: if repeats counted, the total could no longer be 2 after F7.
  const repeated = new Promise<void>(resolve => {
    let releases = 0
    connections[0]!.onEvent(({ name }) => {
      if (name === 'KeyRelease' && ++releases === 3) resolve()
    })
  })
  await desktop.holdKey('F8')
  await repeated
  await desktop.releaseKey('F8')
  await desktop.press('F7')
  await expect.poll(() => presses).toBe(2)
  mine.releaseAll()
})

test('a key that another program has grabbed is refused until that program releases it', async () => {
  const key = parseHotkey('Escape')
  expect(await theirs.grab(key, () => {})).toBe(true)
  expect(await mine.grab(key, () => {})).toBe(false)
  theirs.release(key)
  // The other connection's release gets no reply, so the server may handle this grab first. A
  // refused grab removes itself, so each retry starts afresh.
  await expect.poll(() => mine.grab(key, () => {})).toBe(true)
  mine.releaseAll()
  expect(await mine.grab(parseHotkey('Fn+A'), () => {})).toBe(false)
})

test('after a change of the keyboard layout, a hotkey works with the key that now has its letter', async () => {
  let presses = 0
  await mine.grab(parseHotkey('Ctrl+Q'), () => presses++)
  await desktop.run('setxkbmap', 'fr')
  await expect
    .poll(async () => {
      // Pressed again on each poll, because the grab may move to the new key only some time after
      // the layout has changed.
      await desktop.press('ctrl+q')
      return presses
    })
    .toBeGreaterThan(0)
})

test('when the user switches between layouts, each hotkey moves to the key that has its letter', async () => {
  await desktop.run('setxkbmap', '-layout', 'us,fr,ru', '-option', 'grp:menu_toggle')
  const keys = await connections[1]!.extension<{ FakeInput(...input: number[]): void }>('xtest')
  const strike = (...codes: number[]) => {
    for (const code of codes) keys.FakeInput(2, code, 0, 0, 0, 0)
    for (const code of codes.reverse()) keys.FakeInput(3, code, 0, 0, 0, 0)
  }
  const [control, alt, besideTab, besideCapsLock, menu] = [37, 64, 24, 38, 135] as const
  let pressed = ''
  for (const letter of 'AQ') await mine.grab(parseHotkey(`Ctrl+Alt+${letter}`), () => (pressed += letter))

  // The French layout swaps A and Q. The Russian one has neither, so the keys of the US layout count.
  for (const expected of ['QA', 'AQ', 'QA']) {
    const strikeBoth = async () => {
      pressed = ''
      strike(control, alt, besideTab)
      strike(control, alt, besideCapsLock)
      // The sender's reply proves that the server has handled the strikes. The reply to the
      // grabbing connection then comes after its key events, so `pressed` is complete.
      for (const connection of connections.toReversed())
        await connection.ask(reply => connection.client.GetInputFocus(reply))
      return pressed
    }
    await expect.poll(strikeBoth).toBe(expected)
    strike(menu)
  }
  mine.releaseAll()
})
