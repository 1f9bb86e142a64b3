// Changes the status of a pane (loading, ready or failed), and reports it to the application, the workspace's
// page and the overlay. Failures are also logged.
import { logError } from '../../main/base/log'
import { syncPaneNoticeFor } from '../overlay/pane-notices'
import type { DealerWindowManager } from '../workspace/window-manager'
import type { DealerPaneGroup } from './pane-group'

const READY_LIMIT_MS = 12_000

/** Marks a pane as loading. It fails unless it becomes ready within READY_LIMIT_MS of the latest call. */
export function setPaneLoading(manager: DealerWindowManager, group: DealerPaneGroup, event: string): void {
  Object.assign(group, { status: 'loading', lastError: null, debugEvent: event, isLoading: true })
  stopReadyTimeout(group)
  group.readyTimeout = setTimeout(() => {
    const { page } = group.pageView
    failPane(manager, group, 'ready-timeout', `timeout waiting for ready @ ${page.url()}`)
    group.isLoading = page.isLoading()
  }, READY_LIMIT_MS)
  announce(manager, group)
}

export function setPaneReady(manager: DealerWindowManager, group: DealerPaneGroup, event: string): void {
  stopReadyTimeout(group)
  Object.assign(group, { status: 'ready', lastError: null, debugEvent: event, isLoading: false })
  announce(manager, group)
}

export function failPane(
  manager: DealerWindowManager,
  group: DealerPaneGroup,
  event: string,
  error: string,
): void {
  stopReadyTimeout(group)
  Object.assign(group, { status: 'error', lastError: error, debugEvent: event, isLoading: false })
  logError(`[nuv] dealer page ${event} (${group.sourceId})`, error)
  announce(manager, group)
}

export function stopReadyTimeout(group: DealerPaneGroup): void {
  if (group.readyTimeout) clearTimeout(group.readyTimeout)
  group.readyTimeout = null
}

function announce(manager: DealerWindowManager, group: DealerPaneGroup): void {
  syncPaneNoticeFor(manager, group.sourceId)
  manager.emitDidChange()
}
