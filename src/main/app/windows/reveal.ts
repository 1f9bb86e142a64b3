// Decides when the main window is shown, and in which size.
import type { AppWindow } from '#desktop/contract'
import { needsSetup } from '#shared/settings/needs-setup'
import type { AppSnapshot } from '#shared/snapshot/records'
import { getDesktop } from '../../base/desktop'
import { isAppQuitting } from '../../base/quitting'
import { type MainProcessState, mainState } from '../../base/state'
import { RendererRecoveryPolicy } from '../../base/windows/recovery'
import { fitInto, fitOnEvery, keepWithinReach } from './placement'

export const MAIN_WINDOW_SIZE = { width: 1280, height: 860 }
/** Size of the main window while the user signs in and sets up the application. */
export const COMPACT_MAIN_WINDOW_SIZE = { width: 1000, height: 672 }

/**
 * Time for which a window stays hidden while its size changes. Desktops need a moment for that, and a window
 * shown sooner would jump.
 */
const SHOW_AGAIN_AFTER_MS = 150

const pageRecovery = new RendererRecoveryPolicy()
const compactWindows = new WeakMap<AppWindow, boolean>()
/** Windows that are hidden for SHOW_AGAIN_AFTER_MS, while their size changes. */
const resizingWindows = new WeakSet<AppWindow>()

export function showMainWindow(window: AppWindow | null = mainState.mainWindow): boolean {
  if (!window || window.isDestroyed()) return false
  if (window.isMinimized()) window.restore()
  window.show()
  window.focus()
  reloadLostPage(window)
  return true
}

/**
 * Reloads the page of a window if it has crashed. This is necessary in a hidden window, too, since the page
 * plays the sounds of a dictation.
 */
export function reloadLostPage(window: AppWindow): void {
  if (!window.page.isCrashed()) return
  if (pageRecovery.requestRecovery('crashed', isAppQuitting()) === 'recreate') window.page.reload()
}

export function needsCompactMainWindow({ auth, settings }: AppSnapshot): boolean {
  return auth.status !== 'authenticated' || needsSetup(settings)
}

export function applyMainWindowSizing(window: AppWindow, isCompact: boolean): void {
  if (window.isDestroyed() || compactWindows.get(window) === isCompact) return
  compactWindows.set(window, isCompact)
  const { screen } = getDesktop()
  const usual = usualSize(isCompact)
  const wasVisible = window.isVisible()
  const hadFocus = window.isFocused()
  window.leaveFullScreen()
  window.unmaximize()
  if (wasVisible) window.hide()
  window.setMinimumSize(fitOnEvery(screen.displays(), usual))
  window.setBounds(fitInto(screen.displayNearest(screen.cursorPoint()).workArea, usual))
  window.setResizable(!isCompact)
  window.center()
  if (!wasVisible) return
  resizingWindows.add(window)
  setTimeout(() => {
    resizingWindows.delete(window)
    if (window.isDestroyed()) return
    // Focus the main window again if it had the focus before it was hidden, unless the user is dictating.
    if (hadFocus && !mainState.activeSession) showMainWindow(window)
    else window.showInactive()
    // Some window managers, such as Openbox, would show the window in front: move it to the bottom.
    if (!hadFocus) window.moveToBottom()
  }, SHOW_AGAIN_AFTER_MS)
}

const usualSize = (isCompact: boolean) => (isCompact ? COMPACT_MAIN_WINDOW_SIZE : MAIN_WINDOW_SIZE)

/**
 * Moves the main window to a display that still exists. Not every window manager does that by itself, and
 * none does it for a hidden window.
 */
export function keepMainWindowOnScreen(): void {
  const { mainWindow: window } = mainState
  if (!window || window.isDestroyed()) return
  const isCompact = compactWindows.get(window)
  // Don't move a window that hasn't been shown yet: it gets its size and place when it is shown.
  if (isCompact === undefined) return
  const { screen } = getDesktop()
  const displays = screen.displays()
  const minimum = fitOnEvery(displays, usualSize(isCompact))
  window.setMinimumSize(minimum)
  // Don't move maximised and full-screen windows, which follow their display by themselves.
  if (window.isMaximized() || window.isFullScreen()) return
  const bounds = window.bounds()
  const middle = { x: bounds.x + bounds.width / 2, y: bounds.y + bounds.height / 2 }
  const areas = displays.map(({ workArea }) => workArea)
  window.setBounds(keepWithinReach(bounds, minimum, areas, screen.displayNearest(middle).workArea))
}

/**
 * Returns the function that is called after every complete snapshot. It shows the main window once after it
 * was created, unless the user had closed it before an automatic restart, and once after each sign-in or
 * sign-out. At other times, a window that the user has hidden stays hidden.
 */
export function mainWindowRevealer(
  state: Pick<
    MainProcessState,
    'mainWindow' | 'mainReadyToShow' | 'lastBroadcastedSnapshot' | 'mainWindowBeforeRestart'
  >,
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
    if (mainWindow.isVisible() || resizingWindows.has(mainWindow)) return
    size(mainWindow, snapshot)
    const { mainWindowBeforeRestart } = state
    state.mainWindowBeforeRestart = null
    if (mainWindowBeforeRestart === 'closed' && isSignedIn) return
    // The window must not take the focus from a user who is dictating already, or after a restart that they
    // didn't ask for.
    if (snapshot.activeSession || mainWindowBeforeRestart) mainWindow.showInactive()
    else showMainWindow(mainWindow)
    if (mainWindowBeforeRestart) mainWindow.moveToBottom()
  }
}

export const revealMainWindow = mainWindowRevealer(mainState, (window, snapshot) =>
  applyMainWindowSizing(window, needsCompactMainWindow(snapshot)),
)
