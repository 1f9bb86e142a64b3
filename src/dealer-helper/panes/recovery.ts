// Loads a site again that has crashed or hangs: a few times, with growing pauses.
import { broadcastDealerPaneSnapshot } from '../drag/pane-snapshots'
import type { DealerWindowManager } from '../workspace/window-manager'
import type { DealerPaneGroup } from './pane-group'
import { failPane, setPaneLoading, setPaneReady } from './pane-status'
import { firstAddressOf, isSiteAddress } from './site-address'

const MOST_IN_A_ROW = 3
const FIRST_DELAY_MS = 450

export function schedulePaneRecovery(
  manager: DealerWindowManager,
  group: DealerPaneGroup,
  reason: string,
): void {
  if (!manager.groups.includes(group) || group.recoveryTimer) return
  if (group.recoveryAttempt === MOST_IN_A_ROW) {
    const error = `${group.lastError ?? reason}; 自动恢复已达到上限`
    failPane(manager, group, 'recovery-exhausted', error)
    return
  }
  const delay = FIRST_DELAY_MS * 2 ** group.recoveryAttempt
  group.recoveryAttempt += 1
  group.recoveryTimer = setTimeout(() => {
    group.recoveryTimer = null
    recoverPane(manager, group, reason)
  }, delay)
}

/**
 * Cancels the recovery of a site and resets its number of attempts: it has loaded, responds again, or gets
 * another question.
 */
export function forgetPaneRecovery(group: DealerPaneGroup): void {
  stopPaneRecovery(group)
  group.recoveryAttempt = 0
}

export function stopPaneRecovery(group: DealerPaneGroup): void {
  if (group.recoveryTimer) clearTimeout(group.recoveryTimer)
  group.recoveryTimer = null
  group.postponedRecovery = null
}

/** Starts a recovery that was postponed while the pane was hidden. Called when the pane is visible again. */
export function resumePaneRecovery(manager: DealerWindowManager, group: DealerPaneGroup): void {
  const reason = group.postponedRecovery
  group.postponedRecovery = null
  if (reason) schedulePaneRecovery(manager, group, reason)
}

function recoverPane(manager: DealerWindowManager, group: DealerPaneGroup, reason: string): void {
  if (!group.visible) {
    group.recoveryAttempt -= 1
    group.postponedRecovery = reason
    return
  }
  const { page } = group.pageView
  if (page.isDestroyed()) {
    failPane(manager, group, 'recovery-failed', `page destroyed while recovering: ${reason}`)
    return
  }
  const address =
    group.destination ?? [page.url(), group.debugUrl ?? ''].find(isSiteAddress) ?? firstAddressOf(group)
  broadcastDealerPaneSnapshot(manager, group.sourceId, null)
  setPaneLoading(manager, group, `recovering:${reason}`)
  // Errors are ignored here: the page's `onLoadFailed` event handles a load that fails.
  page.loadUrl(address).catch(() => {})
}

export function restorePaneAfterResponsive(manager: DealerWindowManager, group: DealerPaneGroup): void {
  forgetPaneRecovery(group)
  // Keep the pane's status if something else has happened to the page since it stopped responding.
  if (group.debugEvent !== 'unresponsive') return
  const { page } = group.pageView
  if (page.isLoading() || !isSiteAddress(page.url())) setPaneLoading(manager, group, 'responsive')
  else setPaneReady(manager, group, 'responsive')
}
