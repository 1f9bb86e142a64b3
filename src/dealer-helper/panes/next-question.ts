// Sends the next question to a site that is already open, in the same view: a new view takes seconds to open.
import { endsWithin } from '../../main/base/ends-within'
import { reflowWindows } from '../workspace/arrange'
import { computeWorkspaceLayout } from '../workspace/layout'
import type { DealerWindowManager } from '../workspace/window-manager'
import { removePane } from './closing'
import { forgetQuery } from './page-scripts'
import type { DealerPaneGroup } from './pane-group'
import { setPaneLoading } from './pane-status'
import { createPaneViews, navigatePane } from './pane-views'
import { forgetPaneRecovery } from './recovery'
import { firstAddressOf, isSiteAddress } from './site-address'

/**
 * A page that doesn't react within this time is replaced. For a page that is only busy, waiting is faster
 * than opening a new one.
 */
const ANSWER_LIMIT_MS = 5000

export async function askNextQuestion(
  manager: DealerWindowManager,
  group: DealerPaneGroup,
  query: string,
): Promise<void> {
  const { page } = group.pageView
  forgetPaneRecovery(group)
  Object.assign(group, { query, isRestored: false, document: 'left', cachedSnapshot: null })
  group.destination = firstAddressOf(group)
  setPaneLoading(manager, group, 'created')
  // Stop what the page is doing first: if it were still on its way to the answers of the last question, it
  // would ignore the new address.
  const hasMadeWay =
    !page.isDestroyed() &&
    (!isSiteAddress(page.url()) || (await endsWithin(ANSWER_LIMIT_MS, forgetQuery(page))))
  if (!manager.groups.includes(group)) return
  if (hasMadeWay) navigatePane(manager, group, firstAddressOf(group))
  else replacePane(manager, group)
}

/** Replaces the pane by a new one, because a page that hangs can't load another address. */
function replacePane(manager: DealerWindowManager, group: DealerPaneGroup): void {
  const { sourceId, title, query } = group
  const ids = manager.groups.map(other => other.sourceId)
  const insertionIndex = ids.indexOf(sourceId)
  const place = computeWorkspaceLayout(manager.layout!.bounds, ids, null).panes[insertionIndex]!
  removePane(manager, group)
  createPaneViews(manager, sourceId, place, title, query, { insertionIndex })
  reflowWindows(manager)
}
