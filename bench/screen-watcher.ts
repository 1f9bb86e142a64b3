import { type ParsedHotkey, parseHotkey } from '#shared/hotkeys/grammar'
import { type Area, readScreen } from '../platform/virtual-desktop/screenshot'
import type { VirtualDesktop } from '../platform/virtual-desktop/virtual-desktop'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import { X11Connection } from '../platform/x11/connection'
import { LiveKeyboard } from '../platform/x11/live-keyboard'

interface TestExtension {
  KeyPress: number
  KeyRelease: number
  FakeInput(type: number, code: number, time: number, window: number, x: number, y: number): void
}

const AT_REST_MS = 300

/**
 * Presses keys and reads the screen over an X11 connection of its own. Starting a program such as xdotool for
 * that would take longer than what is measured.
 */
export class ScreenWatcher {
  private constructor(
    private readonly connection: X11Connection,
    private readonly keyboard: LiveKeyboard,
    private readonly keys: TestExtension,
  ) {}

  static async open({ environment }: VirtualDesktop): Promise<ScreenWatcher> {
    const connection = await X11Connection.open(environment.DISPLAY)
    const keys = await connection.extension<TestExtension>('xtest')
    return new ScreenWatcher(connection, await LiveKeyboard.open(connection), keys)
  }

  /** Presses and releases a hotkey. Returns the time of the release. */
  press(hotkey: string): number {
    const { key, ...rest } = parseHotkey(hotkey)
    const modifiers = 'modifiers' in rest ? rest.modifiers : []
    const names = [...modifiers.map(name => (name === 'Shift' ? 'LeftShift' : 'LeftControl')), key]
    const codes = names.map(name => this.codeOf(name))
    for (const code of codes) this.keys.FakeInput(this.keys.KeyPress, code, 0, 0, 0, 0)
    for (const code of codes.reverse()) this.keys.FakeInput(this.keys.KeyRelease, code, 0, 0, 0, 0)
    return performance.now()
  }

  look(area: Area): Promise<Buffer> {
    return readScreen(this.connection, area).then(({ data }) => data)
  }

  /** Waits until `isSeen` accepts the pixels of the area, and returns the time. */
  async when(what: string, area: Area, isSeen: (pixels: Buffer) => boolean): Promise<number> {
    await waitUntil(what, async () => isSeen(await this.look(area)), { every: 1 })
    return performance.now()
  }

  /** Waits until nothing has changed in the area for AT_REST_MS, and returns its pixels. */
  async settled(area: Area): Promise<Buffer> {
    let pixels = await this.look(area)
    let since = performance.now()
    return waitUntil('nothing moves', async () => {
      const now = await this.look(area)
      if (!now.equals(pixels)) {
        pixels = now
        since = performance.now()
      }
      return performance.now() - since > AT_REST_MS && pixels
    })
  }

  close(): void {
    this.connection.close()
  }

  private codeOf(key: string): number {
    const hotkey = { kind: 'combo', modifiers: [], key } as ParsedHotkey
    return this.keyboard.now.find(hotkey)!.code
  }
}
