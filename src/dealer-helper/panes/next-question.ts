// An open site goes on to the next question in the view that it has: another one would take seconds to open.
import { reflowWindows } from '../workspace/arrange'
import { computeWorkspaceLayout } from '../workspace/layout'
import type { DealerWindowManager } from '../workspace/window-manager'
import { removePane } from './closing'
import { forgetQuery } from './page-scripts'
import type { DealerPaneGroup } from './pane-group'
import { createPaneViews, lead } from './pane-views'
import { forgetPaneRecovery } from './recovery'
import { firstAddressOf, isSiteAddress } from './site-address'

const ANSWER_LIMIT_MS = 2000

export function askAnew(manager: DealerWindowManager, group: DealerPaneGroup, query: string): void {
  const { page } = group.pageView
  if (isSiteAddress(page.url())) {
    const silence = setTimeout(() => replaceStuckPane(manager, group), ANSWER_LIMIT_MS)
    // One that is gone before it answers has made way.
    forgetQuery(page).then(
      () => clearTimeout(silence),
      () => {},
    )
  }
  forgetPaneRecovery(group)
  Object.assign(group, { query, isRestored: false, document: 'left', cachedSnapshot: null })
  lead(manager, group, firstAddressOf(group))
}

/** A page that hangs makes way for no other one, and on its way there the browser doesn't end it either. */
function replaceStuckPane(manager: DealerWindowManager, group: DealerPaneGroup): void {
  const { groups, layout } = manager
  const insertionIndex = groups.indexOf(group)
  const hasArrived = !group.destination
  if (!layout || insertionIndex < 0 || hasArrived) return
  const { sourceId, title, query } = group
  const ids = groups.map(other => other.sourceId)
  const place = computeWorkspaceLayout(layout.bounds, ids, null).panes[insertionIndex]!
  removePane(manager, group)
  createPaneViews(manager, sourceId, place, title, query, { insertionIndex })
  reflowWindows(manager)
}
