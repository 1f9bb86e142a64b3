// Shared code of the overlays, the windows that float above other applications: the HUD and the capsule.
import type { AppWindow, PageGoneReason, WindowOptions } from '#desktop/contract'
import type { SessionPlatform } from '#shared/dictation/records'
import { mainLog } from '../log'
import { isAppQuitting } from '../quitting'
import { PAGE_BRIDGE, urlWithoutHashAndQuery } from './address'
import { guardWindowNavigation } from './navigation'
import { logPageFailures } from './page-failures'
import { isWindowAlive } from './recovery'

export function overlayOptions(
  platform: SessionPlatform,
): Omit<WindowOptions, 'title' | 'width' | 'height' | 'focusable'> {
  return {
    useContentSize: true,
    frame: false,
    transparent: true,
    hasShadow: false,
    resizable: false,
    movable: false,
    minimizable: false,
    maximizable: false,
    fullscreenable: false,
    skipTaskbar: true,
    alwaysOnTop: true,
    show: false,
    acceptFirstMouse: true,
    ...(platform === 'macos' && { type: 'panel' }),
    ...(platform === 'windows' && { thickFrame: false }),
    page: { bridge: PAGE_BRIDGE, backgroundThrottling: false },
  }
}

/**
 * Loads the page of an overlay. Resolves to false when the window is closed or the application quits
 * meanwhile. When the page can't be loaded, it destroys the window and rejects.
 */
export async function loadOverlay(
  window: AppWindow,
  { url, style, platform }: { url: string; style?: string; platform: SessionPlatform },
): Promise<boolean> {
  if (platform !== 'unknown') window.setAlwaysOnTop(true, 'screen-saver')
  if (platform === 'macos') {
    window.setExcludedFromWindowsMenu(true)
    window.setVisibleOnAllWorkspaces(true, { visibleOnFullScreen: true })
  }
  guardWindowNavigation(window, url)
  const isUnwanted = () => window.isDestroyed() || isAppQuitting()
  try {
    await window.loadUrl(url)
    if (isUnwanted()) return false
    if (style) await window.page.insertStyleSheet(style)
    if (isUnwanted()) return false
    if (!isWindowAlive(window)) throw new Error('The page crashed while it was loading')
    return true
  } catch (error) {
    if (isUnwanted()) return false
    window.destroy()
    throw error
  }
}

/**
 * Logs problems of an overlay's page. Calls `gone` when its process has ended, unless the application is
 * quitting.
 */
export function watchOverlayPage(
  { page }: AppWindow,
  { name, url }: { name: string; url: string },
  gone: (details: { reason: PageGoneReason; exitCode: number }) => void,
): void {
  const tag = `[nuv][${name}]`
  logPageFailures(page, name)
  page.onGone(details => {
    mainLog(`${tag} render-process-gone ${JSON.stringify(details)}`, 'warn')
    if (!isAppQuitting()) gone(details)
  })
  page.onLoadFailed(({ code, description, url: failedUrl, isMainFrame }) => {
    if (code === -3) return
    const isEntry = urlWithoutHashAndQuery(failedUrl) === urlWithoutHashAndQuery(url)
    mainLog(
      `${tag} did-fail-load code=${code} description=${description} entry=${isEntry} mainFrame=${isMainFrame}`,
      'error',
    )
  })
  page.onUnresponsive(() => mainLog(`${tag} renderer unresponsive`, 'warn'))
}
