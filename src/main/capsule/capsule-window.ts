// Creates the capsule's window in advance, hidden from the user, and again when its page has crashed or the
// window is outdated.
import type { WindowOptions } from '#desktop/contract'
import type { SessionPlatform } from '#shared/dictation/records'
import { getDesktop } from '../base/desktop'
import { platformName } from '../base/platform'
import { isAppQuitting } from '../base/quitting'
import { mainState } from '../base/state'
import { rendererUrl, withThemeQuery } from '../base/windows/address'
import { effectiveTheme } from '../base/windows/appearance'
import { loadOverlay, overlayOptions, watchOverlayPage } from '../base/windows/overlay'
import { isWindowAlive, WindowRecovery } from '../base/windows/recovery'
import type { CapsuleHost } from './host'
import { CAPSULE_WIDTH } from './placement'

type Host = Pick<
  CapsuleHost,
  'markCapsuleCold' | 'parkCapsuleWindow' | 'closeCapsule' | 'capsuleFocused' | 'capsuleDismissed'
>

/** Height of the window until its first layout. */
const FIRST_HEIGHT = 600

export class CapsuleWindow {
  readonly #host: Host
  readonly #recovery = new WindowRecovery(
    'capsule',
    () => mainState.capsuleWindow,
    () => this.prepare(),
  )
  #loading: Promise<void> | null = null

  constructor(host: Host) {
    this.#host = host
  }

  /**
   * Creates the window if it is missing or its page has crashed. Resolves when it can be shown. Calls that
   * come meanwhile wait for the same window.
   */
  prepare(): Promise<void> {
    if (isWindowAlive(mainState.capsuleWindow) && !this.#loading) return Promise.resolve()
    this.#loading ??= this.#create().finally(() => {
      this.#loading = null
    })
    return this.#loading
  }

  async #create(platform = platformName()): Promise<void> {
    const url = withThemeQuery(rendererUrl('capsule'), effectiveTheme())
    mainState.capsuleWindow?.destroy()
    const window = getDesktop().windows.create(capsuleWindowOptions(platform))
    mainState.capsuleWindow = window
    this.#host.markCapsuleCold()
    const isCurrent = () => mainState.capsuleWindow === window
    window.onClose(event => {
      if (isAppQuitting()) return
      event.preventDefault()
      this.#host.closeCapsule()
    })
    window.onClosed(() => {
      if (!isCurrent()) return
      mainState.capsuleWindow = null
      this.#host.markCapsuleCold()
    })
    window.onFocus(() => this.#host.capsuleFocused())
    window.onDismissed(() => this.#host.capsuleDismissed())
    window.onOutdated(() => isCurrent() && this.#recovery.recover('outdated'))
    watchOverlayPage(window, { name: 'capsule', url }, ({ reason, exitCode }) => {
      if (isCurrent()) this.#recovery.recover(reason, { exitCode, crashed: window.page.isCrashed() })
    })
    if (await loadOverlay(window, { url, platform })) this.#host.parkCapsuleWindow()
  }
}

export function capsuleWindowOptions(platform: SessionPlatform): WindowOptions {
  return {
    ...overlayOptions(platform),
    width: CAPSULE_WIDTH,
    height: FIRST_HEIGHT,
    title: 'Nuvra Capsule',
    focusable: true,
  }
}
