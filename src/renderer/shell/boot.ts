import { platformOf } from '../widgets/platform'
import { showTheme } from './theme'

const DEBUG_GROUND = '#ececec'
const OTHER_WINDOWS = ['hud', 'capsule', 'dealer', 'debug', 'agent-window']

/** Prepares the document before its first paint, so that no window flashes in the wrong colours. */
export function prepareDocument({ hash, search }: Pick<Location, 'hash' | 'search'>): void {
  const { documentElement: root, body } = document
  const isOne = (names: string[]) => names.some(name => hash.includes(name))

  const theme = new URLSearchParams(search).get('theme')
  if (theme !== null) {
    showTheme(theme === 'dark' ? 'dark' : 'light')
    root.dataset.theme = theme
  }
  if (isOne(['debug'])) {
    showTheme('light')
    document.title = 'Nuvra · Debug'
    root.style.background = DEBUG_GROUND
    body.style.background = DEBUG_GROUND
  }
  const platform = platformOf(navigator.platform)
  root.dataset.platform = platform
  if (isOne(['dealer-workspace', 'dealer-overlay'])) {
    root.classList.add('dealer-shell-root')
    body.classList.add('dealer-shell-root', 'dealer-workspace-body')
  }
  root.classList.toggle('dealer-overlay-root', isOne(['dealer-overlay']))
  if (isOne(OTHER_WINDOWS)) return
  // On macOS and Windows, a translucent material shines through the main window. Linux needs a background.
  if (platform === 'unknown') root.style.background = 'var(--window)'
  else root.classList.add('has-vibrancy')
}

/** Turns off the page's console, because messages could contain text that the user has dictated. */
export function silenceConsole(): void {
  const silence = () => {}
  Object.assign(console, { debug: silence, log: silence, info: silence, warn: silence, error: silence })
}
