import type { Theme, Unsubscribe } from '../contract'
import { Listeners } from '../listeners'
import type { DevToolsSession } from './devtools-connection'

const DARK = '(prefers-color-scheme: dark)'

/** The desktop's own choice is read from a page that nobody tells another one. */
export class ChromiumTheme implements Theme {
  readonly #changed = new Listeners()
  #source: 'system' | 'light' | 'dark' = 'system'
  #isSystemDark = false

  async start(page: DevToolsSession): Promise<void> {
    page.on('Runtime.bindingCalled', ({ name, payload }) => {
      if (name === 'tellDark') this.#change(() => (this.#isSystemDark = payload === 'true'))
    })
    page.post('Runtime.enable')
    page.post('Runtime.addBinding', { name: 'tellDark' })
    const { result } = await page.send('Runtime.evaluate', {
      expression: `{
        const dark = matchMedia('${DARK}')
        dark.addEventListener('change', () => tellDark(String(dark.matches)))
        dark.matches
      }`,
    })
    this.#isSystemDark = result.value
  }

  source(): 'system' | 'light' | 'dark' {
    return this.#source
  }

  setSource(source: 'system' | 'light' | 'dark'): void {
    this.#change(() => (this.#source = source))
  }

  isDark(): boolean {
    return this.#source === 'system' ? this.#isSystemDark : this.#source === 'dark'
  }

  onChanged(listener: () => void): Unsubscribe {
    return this.#changed.add(listener)
  }

  #change(change: () => void): void {
    const wasDark = this.isDark()
    change()
    if (this.isDark() !== wasDark) this.#changed.emit()
  }
}
