// Opens a site in the workspace and handles the events of its page.
import path from 'node:path'
import type { AppWindow, View, WebPage } from '#desktop/contract'
import type { Rectangle } from '#shared/geometry'
import type { DealerSourceId } from '#shared/settings/vocabulary'
import { getDesktop } from '../../main/base/desktop'
import { openExternalIfAllowed } from '../../main/base/windows/navigation'
import { paneAdblock } from '../content-blocking/pane-adblock'
import { installLoadProfileInPage } from '../drag/load-profiles'
import { scheduleSnapshotRefresh } from '../drag/pane-snapshots'
import { ensureOverlayOnTop } from '../overlay/stacking'
import { translator } from '../workspace/language'
import type { PaneLayout } from '../workspace/layout'
import { sendToast } from '../workspace/snapshots'
import { getPaneViewBackgroundColor } from '../workspace/theme'
import type { DealerWindowManager } from '../workspace/window-manager'
import { submitQuery } from './page-scripts'
import { applyPaneBounds, pageViewportOf } from './pane-bounds'
import { markActivePane } from './pane-focus'
import type { DealerPaneGroup } from './pane-group'
import { failPane, setPaneLoading, setPaneReady } from './pane-status'
import { forgetPaneRecovery, restorePaneAfterResponsive, schedulePaneRecovery } from './recovery'
import { firstAddressOf, isSiteAddress } from './site-address'

const CORNER_RADIUS = 12
const NO_SCROLL_BARS = `
  * { scrollbar-width: none !important }
  *::-webkit-scrollbar { display: none !important }`

/**
 * Hides the browser's error page: the overlay shows the error in the user's language, with a retry button.
 */
const NO_ERROR_PAGE = 'body { display: none !important }'

/**
 * User agents for sites that need another one: Google serves a page without a search box to browsers that it
 * doesn't know.
 */
const USER_AGENTS: Partial<Record<DealerSourceId, string>> = {
  google:
    'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/120.0.0.0 Safari/537.36',
}

/**
 * Opens the browser profile of a site. Each site has its own, so that sign-ins last and no site sees those of
 * another.
 */
export const siteProfile = (sourceId: DealerSourceId) => getDesktop().profiles.open(`dealer_${sourceId}`)

interface PaneOptions {
  /** Position among the panes. Without it the new pane comes last. */
  insertionIndex?: number
  /** Address at which a closed pane is reopened. Its question isn't submitted again then. */
  restoreUrl?: string
}

export function createPaneViews(
  manager: DealerWindowManager,
  sourceId: DealerSourceId,
  layout: PaneLayout,
  title: string,
  query: string,
  { insertionIndex = manager.groups.length, restoreUrl = '' }: PaneOptions = {},
): void {
  if (!manager.shellWindow) return
  const pageView = openView(manager, manager.shellWindow, sourceId, pageViewportOf(layout.frameBounds))
  const isRestored = isSiteAddress(restoreUrl)
  const group = { ...newGroup(sourceId, title, query, pageView, layout), isRestored }
  manager.groups.splice(insertionIndex, 0, group)
  show(manager, group)
  navigatePane(manager, group, isRestored ? restoreUrl : firstAddressOf(group))
}

function show(manager: DealerWindowManager, group: DealerPaneGroup): void {
  const { page } = group.pageView
  ensureOverlayOnTop(manager)
  applyPaneBounds(manager, group)
  keepToTheWeb(page)
  followUser(manager, group)
  followPage(manager, group)
  page.onClosed(() => showAgain(manager, group))
}

/** Opens a site again at its last address after an advert on its page has closed it. */
function showAgain(manager: DealerWindowManager, group: DealerPaneGroup): void {
  const { shellWindow } = manager
  const wasThere = manager.groups.includes(group) && group.document === 'shown'
  if (!wasThere || !shellWindow || shellWindow.isDestroyed()) return
  const address = group.pageView.page.url()
  const pageView = openView(manager, shellWindow, group.sourceId, group.pageView.bounds())
  Object.assign(group, { pageView, isRestored: true, document: 'awaited', lastAppliedPageBounds: null })
  show(manager, group)
  if (manager.activeSourceId === group.sourceId) pageView.page.focus()
  navigatePane(manager, group, address)
}

export function navigatePane(manager: DealerWindowManager, group: DealerPaneGroup, address: string): void {
  group.destination = address
  setPaneLoading(manager, group, 'created')
  group.pageView.page.loadUrl(address).catch(() => {})
}

function openView(
  manager: DealerWindowManager,
  window: AppWindow,
  sourceId: DealerSourceId,
  bounds: Rectangle,
): View {
  const profile = siteProfile(sourceId)
  paneAdblock.attach(profile)
  const view = window.addView({
    bounds,
    backgroundColor: getPaneViewBackgroundColor(manager),
    page: { profile, backgroundThrottling: false, userAgent: USER_AGENTS[sourceId] },
  })
  view.setCornerRadius(CORNER_RADIUS)
  manager.nativeOpCounters.nativeRestacks += 1
  return view
}

function newGroup(
  sourceId: DealerSourceId,
  title: string,
  query: string,
  pageView: View,
  layout: PaneLayout,
): DealerPaneGroup {
  return {
    sourceId,
    title,
    query,
    isRestored: false,
    pageView,
    status: 'loading',
    lastError: null,
    debugUrl: null,
    debugEvent: 'created',
    document: 'awaited',
    destination: null,
    isLoading: false,
    canGoBack: false,
    canGoForward: false,
    readyTimeout: null,
    recoveryAttempt: 0,
    recoveryTimer: null,
    postponedRecovery: null,
    visible: true,
    layout,
    currentFrameBounds: { ...layout.frameBounds },
    targetFrameBounds: { ...layout.frameBounds },
    lastAppliedPageBounds: null,
    dragHidden: false,
    cachedSnapshot: null,
    snapshotRefreshTimer: null,
  }
}

/**
 * Lets a site open only web addresses, so that it can't start another program. A link to a new window opens
 * in the site's pane. From a pop-up, such as a window to sign in, it opens in the user's browser, since
 * pop-ups have no way back.
 */
function keepToTheWeb(page: WebPage): void {
  const refuseOthers: Parameters<WebPage['onNavigation']>[0] = (event, url) => {
    if (!isSiteAddress(url)) event.preventDefault()
  }
  page.onNavigation(refuseOthers)
  page.onWindowWanted(url => {
    if (isSiteAddress(url)) page.loadUrl(url).catch(() => {})
  })
  page.onPopUp(popUp => {
    popUp.page.onNavigation(refuseOthers)
    popUp.page.onWindowWanted(openExternalIfAllowed)
  })
}

function followUser(manager: DealerWindowManager, group: DealerPaneGroup): void {
  const { page } = group.pageView
  page.onFocus(() => markActivePane(manager, group.sourceId))
  page.onKey((event, input) => manager.options.onKey(group.sourceId, event, input))
  page.onMenuWanted(target => manager.options.onMenuWanted(group, target))
  page.onDownloaded(file => {
    const place = { folder: path.basename(path.dirname(file)), file: path.basename(file) }
    sendToast(manager, translator(manager)('已保存到 {{folder}}：{{file}}', place))
  })
}

function followPage(manager: DealerWindowManager, group: DealerPaneGroup): void {
  const { page } = group.pageView
  let documentBefore: DealerPaneGroup['document'] = 'awaited'
  let isAsked = false
  /** True while a new document is loading that has neither arrived nor failed. */
  let isOnItsWay = false

  const note = (event: string, url = page.url()) => {
    group.debugUrl = url
    // While the site has an error, keep the event that caused it.
    if (group.status !== 'error') group.debugEvent = event
    console.info(`[nuv] dealer page ${event} (${group.sourceId})`, url)
  }
  const noteAndReport = (event: string, url?: string) => {
    note(event, url)
    manager.emitDidChange()
  }
  const refreshNavigationState = () => {
    group.canGoBack = page.canGoBack()
    group.canGoForward = page.canGoForward()
  }
  const checkReadiness = () => {
    const isThere = isSiteAddress(page.url()) && !page.isLoading() && !page.isCrashed()
    if (group.status === 'ready' || group.document !== 'shown' || !isThere) return
    forgetPaneRecovery(group)
    setPaneReady(manager, group, 'ready')
    if (!group.isRestored) submitQuery(page, group.sourceId, group.query)
  }

  page.onLoadingChanged(isLoading => {
    group.isLoading = isLoading
    note(isLoading ? 'did-start-loading' : 'did-stop-loading')
    if (!isLoading) {
      // If no new document has come, as after a download, restore the state of the one that is still shown.
      if (group.document === 'awaited') group.document = documentBefore
      checkReadiness()
      scheduleSnapshotRefresh(manager, group)
    }
    manager.emitDidChange()
  })
  page.onNavigationStarted(({ url, isRedirect, isSameDocument }) => {
    if (!isSameDocument) {
      // Remember the document's state, to return to it if no new document arrives. The document of the
      // previous question never counts as shown.
      if (group.document === 'left') documentBefore = 'awaited'
      else if (group.document !== 'awaited') documentBefore = group.document
      group.document = 'awaited'
      isOnItsWay = true
      group.isLoading = true
      // A site that is loaded again after an error gets the full time to become ready. So does the first load,
      // which had to wait until the browser had opened the sites before it.
      if ((group.status === 'error' || !isAsked) && !isRedirect) {
        setPaneLoading(manager, group, 'did-start-navigation')
      }
      isAsked = true
    }
    noteAndReport(isRedirect ? 'did-redirect-navigation' : 'did-start-navigation', url)
  })
  page.onNavigated(({ url, isSameDocument }) => {
    // A fast page can stop loading before its navigation is reported. `document` then has its former value
    // again, and only `isOnItsWay` tells that a new document has arrived.
    if (!isSameDocument && isOnItsWay && group.document !== 'left') {
      isOnItsWay = false
      group.document = 'shown'
      group.destination = null
    }
    refreshNavigationState()
    checkReadiness()
    noteAndReport(isSameDocument ? 'did-navigate-in-page' : 'did-navigate', url)
  })
  page.onDocumentReady(() => {
    const isNoticeShown = group.document === 'failed' && group.status === 'error'
    page.insertStyleSheet(isNoticeShown ? NO_ERROR_PAGE : NO_SCROLL_BARS).catch(() => {})
    noteAndReport('dom-ready')
  })
  page.onLoadFinished(() => {
    if (group.document === 'failed') return
    forgetPaneRecovery(group)
    note('did-finish-load')
    checkReadiness()
    installLoadProfileInPage(manager, group)
    refreshNavigationState()
    manager.emitDidChange()
  })
  page.onTitleChanged(() => {
    note('page-title-updated')
    checkReadiness()
    manager.emitDidChange()
  })

  page.onLoadFailed(({ code, description, url, isMainFrame }) => {
    if (!isMainFrame || code === ABORTED) return
    group.document = 'failed'
    isOnItsWay = false
    if (group.status !== 'ready')
      failPane(manager, group, 'did-fail-load', `${code}: ${description} @ ${url}`)
  })
  page.onGone(({ reason, exitCode }) => {
    group.document = 'awaited'
    documentBefore = 'awaited'
    failPane(manager, group, 'render-process-gone', `render-process-gone: ${reason} (exitCode=${exitCode})`)
    schedulePaneRecovery(manager, group, `render-process-gone:${reason}`)
  })
  page.onUnresponsive(() => {
    if (group.status !== 'error') failPane(manager, group, 'unresponsive', 'unresponsive')
    schedulePaneRecovery(manager, group, 'unresponsive')
  })
  page.onResponsive(() => restorePaneAfterResponsive(manager, group))
}

const ABORTED = -3
