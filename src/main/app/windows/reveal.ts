// When the main window shows itself, and in which size.
import type { AppWindow, Size } from '#desktop/contract'
import { needsSetup } from '#shared/settings/needs-setup'
import type { AppSnapshot } from '#shared/snapshot/records'
import { getDesktop } from '../../base/desktop'
import { isAppQuitting } from '../../base/quitting'
import { type MainProcessState, mainState } from '../../base/state'
import { RendererRecoveryPolicy } from '../../base/windows/recovery'

export const MAIN_WINDOW_SIZE = { width: 1280, height: 860 }
/** For signing in and setting up. */
export const COMPACT_MAIN_WINDOW_SIZE = { width: 1000, height: 672 }

/** Desktops need a moment to take in a new size; a window shown sooner jumps. */
const SHOW_AGAIN_AFTER_MS = 150

const pageRecovery = new RendererRecoveryPolicy()
const compactWindows = new WeakMap<AppWindow, boolean>()

export function showMainWindow(window: AppWindow | null = mainState.mainWindow): boolean {
  if (!window || window.isDestroyed()) return false
  if (window.isMinimized()) window.restore()
  window.show()
  window.focus()
  reloadLostPage(window)
  return true
}

/** Nobody can see that the page of a hidden window is lost: it is loaded again when the window is shown. */
export function reloadLostPage(window: AppWindow): void {
  if (!window.isVisible() || !window.page.isCrashed()) return
  if (pageRecovery.requestRecovery('crashed', isAppQuitting()) === 'recreate') window.page.reload()
}

export function needsCompactMainWindow({ auth, settings }: AppSnapshot): boolean {
  return auth.status !== 'authenticated' || needsSetup(settings)
}

export function applyMainWindowSizing(window: AppWindow, isCompact: boolean): void {
  if (window.isDestroyed() || compactWindows.get(window) === isCompact) return
  compactWindows.set(window, isCompact)
  const size = fitOnScreen(isCompact ? COMPACT_MAIN_WINDOW_SIZE : MAIN_WINDOW_SIZE)
  const wasVisible = window.isVisible()
  window.leaveFullScreen()
  window.unmaximize()
  if (wasVisible) window.hide()
  window.setMinimumSize(size)
  window.setBounds(size)
  window.setResizable(!isCompact)
  window.center()
  if (wasVisible) setTimeout(() => showMainWindow(window), SHOW_AGAIN_AFTER_MS)
}

/** On a small screen the lower part of the window, and its buttons, would be out of reach. */
function fitOnScreen({ width, height }: Size): Size {
  const { screen } = getDesktop()
  const { workArea } = screen.displayNearest(screen.cursorPoint())
  return { width: Math.min(width, workArea.width), height: Math.min(height, workArea.height) }
}

/**
 * Gives the function that every broadcast calls: it shows the main window once after the start and once after
 * each change of the signed-in state, and never brings back a window that the user has hidden.
 */
export function mainWindowRevealer(
  state: Pick<MainProcessState, 'mainWindow' | 'mainReadyToShow' | 'lastBroadcastedSnapshot'>,
  size: (window: AppWindow, snapshot: AppSnapshot) => void,
): () => void {
  let seenWindow: AppWindow | null | undefined
  let wasSignedIn: boolean | undefined
  let isPending = false
  return () => {
    const { mainWindow, mainReadyToShow, lastBroadcastedSnapshot: snapshot } = state
    if (!snapshot) return
    const isSignedIn = snapshot.auth.status === 'authenticated'
    if (mainWindow !== seenWindow || isSignedIn !== wasSignedIn) isPending = true
    seenWindow = mainWindow
    wasSignedIn = isSignedIn
    if (!isPending || !mainReadyToShow || !mainWindow || mainWindow.isDestroyed()) return
    isPending = false
    if (mainWindow.isVisible()) return
    size(mainWindow, snapshot)
    // Whoever dictates already goes on where they are.
    if (snapshot.activeSession) mainWindow.showInactive()
    else showMainWindow(mainWindow)
  }
}

export const revealMainWindow = mainWindowRevealer(mainState, (window, snapshot) =>
  applyMainWindowSizing(window, needsCompactMainWindow(snapshot)),
)
