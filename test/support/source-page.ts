import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { build, type Rollup } from 'vite'
import { Browser } from '../../platform/desktop/chromium/browser'
import { releaseProfile } from '../../platform/desktop/chromium/profile'

type Session = ReturnType<Browser['connection']['session']>

const KEY_CODES = {
  Backspace: 8,
  Tab: 9,
  Enter: 13,
  Escape: 27,
  End: 35,
  Home: 36,
  ArrowLeft: 37,
  ArrowUp: 38,
  ArrowRight: 39,
  ArrowDown: 40,
  b: 66,
  c: 67,
  j: 74,
}

/** An empty page of a real browser, without a window, that has loaded one module of the sources. */
export class SourcePage {
  private constructor(
    private readonly browser: Browser,
    private readonly profileFolder: string,
    private readonly session: Session,
  ) {}

  /** `platform` is the system that the page is told it runs on, such as "MacIntel". */
  static async open(moduleFile: string, { platform }: { platform?: string } = {}): Promise<SourcePage> {
    const code = await bundle(moduleFile)
    const profileFolder = await mkdtemp(path.join(tmpdir(), 'nuvra-page-'))
    const browser = Browser.launch({ name: 'nuvra-test', profileFolder, display: null, scale: 1 })
    const shell = browser.connection.browser
    const { targetId } = await shell.send('Target.createTarget', { url: 'about:blank' })
    const { sessionId } = await shell.send('Target.attachToTarget', { targetId, flatten: true })
    const page = new SourcePage(browser, profileFolder, browser.connection.session(sessionId))
    if (platform) await page.session.send('Emulation.setUserAgentOverride', { userAgent: platform, platform })
    await page.evaluate(code)
    return page
  }

  /** Calls an exported function of the module. Arguments and result are passed as JSON. */
  call(name: string, ...args: unknown[]): Promise<unknown> {
    return this.evaluate(`loadedModule[${JSON.stringify(name)}](...${JSON.stringify(args)})`)
  }

  /** Gives the page a global function that the test answers. Arguments and result are passed as JSON. */
  async expose(name: string, answer: (...args: never[]) => unknown): Promise<void> {
    const binding = `${name}Call`
    await this.session.send('Runtime.enable')
    await this.session.send('Runtime.addBinding', { name: binding })
    await this.evaluate(`{
      const calls = []
      const ask = (...args) =>
        new Promise(settle => ${binding}(JSON.stringify([calls.push(settle) - 1, args])))
      globalThis.${name} = Object.assign(ask, { settle: (call, answer) => calls[call](answer) })
    }`)
    this.session.on('Runtime.bindingCalled', async ({ name: called, payload }) => {
      if (called !== binding) return
      const [call, args] = JSON.parse(payload) as [number, never[]]
      const answered = JSON.stringify(await answer(...args))
      // Ignores a failure to answer: the page was closed in the meantime.
      await this.evaluate(`${name}.settle(${call}, ${answered})`).catch(() => {})
    })
  }

  /** Presses real keys, one after the other. */
  async press(...keys: (keyof typeof KEY_CODES)[]): Promise<void> {
    // Chromium drops keys that come before it has painted the page, so wait for two frames.
    await this.evaluate('new Promise(drawn => requestAnimationFrame(() => requestAnimationFrame(drawn)))')
    for (const key of keys) await this.stroke(key, 1)
  }

  /** Holds a key down until it has repeated itself. */
  async hold(key: keyof typeof KEY_CODES): Promise<void> {
    await this.stroke(key, 3)
  }

  private async stroke(key: keyof typeof KEY_CODES, times: number): Promise<void> {
    const stroke = { key, code: key, windowsVirtualKeyCode: KEY_CODES[key] }
    // Sends the character of the Enter key, too, since buttons react to that and not to the key itself.
    const text = key === 'Enter' ? '\r' : undefined
    for (let time = 0; time < times; time++) {
      const autoRepeat = time > 0
      await this.session.send('Input.dispatchKeyEvent', { type: 'keyDown', ...stroke, text, autoRepeat })
    }
    await this.session.send('Input.dispatchKeyEvent', { type: 'keyUp', ...stroke })
  }

  /** Clicks in the middle of an element, on whatever is visible there. */
  async click(selector: string): Promise<void> {
    await this.pull(selector, { dx: 0, dy: 0 })
  }

  /** Drags the mouse from the middle of an element by this distance. */
  async pull(selector: string, { dx, dy }: { dx: number; dy: number }): Promise<void> {
    const [x, y] = (await this.evaluate(`{
      const { left, top, width, height } = document.querySelector(${JSON.stringify(selector)}).getBoundingClientRect()
      ;[left + width / 2, top + height / 2]
    }`)) as [number, number]
    const button = { button: 'left', clickCount: 1 } as const
    const end = { x: x + dx, y: y + dy }
    await this.session.send('Input.dispatchMouseEvent', { type: 'mousePressed', x, y, ...button })
    if (dx || dy) {
      await this.session.send('Input.dispatchMouseEvent', {
        type: 'mouseMoved',
        ...end,
        ...button,
        buttons: 1,
      })
    }
    await this.session.send('Input.dispatchMouseEvent', { type: 'mouseReleased', ...end, ...button })
  }

  /** Types a text into the focused element. */
  async type(text: string): Promise<void> {
    await this.session.send('Input.insertText', { text })
  }

  /** Shows the unfinished text of an input method in the focused field. `type` replaces it. */
  async compose(text: string): Promise<void> {
    const end = text.length
    await this.session.send('Input.imeSetComposition', { text, selectionStart: end, selectionEnd: end })
  }

  /** Returns what a screen reader says of the focused element: its role, its name and its value. */
  async hear(): Promise<string> {
    const { nodes } = await this.session.send('Accessibility.getFullAXTree')
    const isFocused = ({ properties = [] }: (typeof nodes)[number]) =>
      properties.some(({ name, value }) => name === 'focused' && value.value)
    const { role, name, value } = nodes.findLast(isFocused)!
    return [role, name, value]
      .map(part => part?.value)
      .filter(Boolean)
      .join(' ')
  }

  private async evaluate(expression: string): Promise<unknown> {
    const answer = await this.session.send('Runtime.evaluate', {
      expression,
      awaitPromise: true,
      returnByValue: true,
      // Pages of the application may play sound before the user has clicked, so allow it here, too.
      userGesture: true,
    })
    if (answer.exceptionDetails) throw new Error(answer.exceptionDetails.exception?.description)
    return answer.result.value as unknown
  }

  async close(): Promise<void> {
    await this.browser.close()
    releaseProfile(this.profileFolder)
    await rm(this.profileFolder, { recursive: true, force: true, maxRetries: 5 })
  }
}

export async function bundle(moduleFile: string): Promise<string> {
  const outputs = (await build({
    configFile: false,
    logLevel: 'error',
    define: { 'process.env.NODE_ENV': '"development"' },
    build: {
      write: false,
      minify: false,
      lib: { entry: moduleFile, formats: ['iife'], name: 'loadedModule' },
    },
  })) as Rollup.RollupOutput[]
  const [{ code }, ...assets] = outputs[0]!.output
  const styles = assets.flatMap(asset => (asset.type === 'asset' ? asset.source : []))
  return `document.head.append(Object.assign(document.createElement('style'), { textContent: ${JSON.stringify(styles.join('\n'))} }));${code}`
}
