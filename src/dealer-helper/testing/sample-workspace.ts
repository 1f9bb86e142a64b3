import type { DealerSourceId } from '#shared/settings/vocabulary'
import { fakeDisplay, installFakeDesktop } from '../../main/base/testing/fake-desktop'
import type { FakeView } from '../../main/base/testing/fake-view'
import type { DealerPaneGroup } from '../panes/pane-group'
import { refreshWorkspaceLayout } from '../workspace/arrange'
import { DealerWindowManager } from '../workspace/window-manager'

export const WORK_AREA = { x: 0, y: 25, width: 1000, height: 700 }

/** Opens a workspace whose sites are ready, on a display with a bar at the top. */
export function openSampleWorkspace(...sourceIds: DealerSourceId[]) {
  const desktop = installFakeDesktop()
  desktop.screen.all = [fakeDisplay(1, WORK_AREA)]
  const window = desktop.windows.create({ ...WORK_AREA, page: {} })
  let reports = 0
  const manager = new DealerWindowManager({
    shellEntryUrl: '',
    overlayEntryUrl: '',
    iconPath: '',
    firstTheme: 'dark',
    onDidChange: () => {
      reports += 1
    },
    onSendSelectionToNotes() {},
    onKey() {},
    onMenuWanted() {},
  })
  manager.shellWindow = window
  manager.groups = sourceIds.map(sourceId =>
    paneOf(sourceId, window.addView({ bounds: WORK_AREA, page: {} })),
  )
  refreshWorkspaceLayout(manager, true)
  return {
    desktop,
    manager,
    window,
    order: () => manager.groups.map(group => group.sourceId),
    group: (sourceId: DealerSourceId) => manager.findBySourceId(sourceId)!,
    view: (sourceId: DealerSourceId) => manager.findBySourceId(sourceId)!.pageView as FakeView,
    reports: () => reports,
  }
}

function paneOf(sourceId: DealerSourceId, pageView: FakeView): DealerPaneGroup {
  return {
    sourceId,
    title: sourceId,
    query: '',
    isRestored: false,
    pageView,
    status: 'ready',
    lastError: null,
    debugUrl: null,
    debugEvent: 'ready',
    document: 'shown',
    destination: null,
    isLoading: false,
    canGoBack: false,
    canGoForward: false,
    readyTimeout: null,
    recoveryAttempt: 0,
    recoveryTimer: null,
    postponedRecovery: null,
    visible: true,
    layout: null,
    currentFrameBounds: null,
    targetFrameBounds: null,
    lastAppliedPageBounds: null,
    dragHidden: false,
    cachedSnapshot: null,
    snapshotRefreshTimer: null,
  }
}
