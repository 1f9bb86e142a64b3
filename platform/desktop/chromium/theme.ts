import type { Theme, Unsubscribe } from '../contract'
import { Listeners } from '../listeners'
import type { DevToolsSession } from './devtools-connection'

const DARK = '(prefers-color-scheme: dark)'

/**
 * Decides whether pages are light or dark. The desktop's own setting is read from a hidden page, whose theme
 * the application never changes.
 */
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
    page.post('Page.enable')
    // Let the hidden page count as visible: on Plasma it would learn of no change otherwise.
    page.post('Emulation.setFocusEmulationEnabled', { enabled: true })
    // Reports the desktop's theme, also in later documents: the hidden page is loaded again after a crash.
    await page.send('Page.addScriptToEvaluateOnNewDocument', {
      source: `{
        const dark = matchMedia('${DARK}')
        const tell = () => tellDark(String(dark.matches))
        dark.addEventListener('change', tell)
        tell()
      }`,
      runImmediately: true,
    })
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
