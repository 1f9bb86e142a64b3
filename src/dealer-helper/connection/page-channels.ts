// Answers the requests and messages of the helper's own pages: the workspace's page and the overlay above the
// sites. They use the same bridge as the application's pages, but the main process answers some of these
// requests differently.
import { z } from 'zod'
import type { Messages } from '#desktop/contract'
import { dealerPaneActionSchema } from '#shared/dealer/records'
import { rectangleSchema } from '#shared/geometry'
import { dealerSourceIdSchema } from '#shared/settings/schema'
import { answerPages } from '../../main/base/requests'
import { dragCancel, dragCommit, dragMove, dragStart } from '../drag/pane-drag'
import { acknowledgeShellSettledPaint, dragPrepare, markPaneSnapshotPainted } from '../drag/pane-snapshots'
import { setOverlayNotice, setOverlayTooltip } from '../overlay/overlay'
import { openExternal, performPaneAction } from '../panes/pane-actions'
import { closeAll } from '../workspace/opening'
import { answerWithSnapshot, awaitLatestSnapshot } from '../workspace/snapshots'
import type { DealerWindowManager } from '../workspace/window-manager'

const sourceId = dealerSourceIdSchema
const sequence = z.number().nonnegative()
const ofSource = z.object({ sourceId })
const dragMoveSchema = z.object({
  sourceId,
  frameBounds: rectangleSchema,
  seq: sequence,
  rendererSentAt: z.number(),
})
const dragCommitSchema = z.object({
  sourceId,
  finalFrameBounds: rectangleSchema,
  lastSeq: sequence,
  rendererSentAt: z.number(),
})
const picturePainted = z.object({ sourceId, token: z.int() })
const settlePainted = z.object({ token: z.int() })
const notice = z.object({ bubbleRect: rectangleSchema, content: z.string() })
const tooltip = notice.extend({ shortcut: z.array(z.unknown().transform(String)) })
const paneAction = z.object({ sourceId, action: z.union([dealerPaneActionSchema, z.literal('focus')]) })

/** Registers the handlers for the helper's pages. Must be called before the first page is loaded. */
export function registerDealerHelperIpc(messages: Messages, manager: DealerWindowManager): void {
  /** Returns a handler that calls `run` with messages that match `schema`, and ignores all others. */
  const when =
    <T>(schema: z.ZodType<T>, run: (manager: DealerWindowManager, message: T) => void) =>
    (_page: unknown, message: unknown): undefined => {
      const { success, data } = schema.safeParse(message)
      if (success) run(manager, data)
    }

  answerPages(messages, {
    requests: {
      getSnapshot: (page, held) => answerWithSnapshot(manager, page, held),
      closeDealerWindows() {
        closeAll(manager)
        return awaitLatestSnapshot(manager)
      },
      openDealerExternalSource: when(sourceId, openExternal),
      dealerPaneAction: async (page, request) =>
        when(paneAction, (_, { sourceId, action }) => performPaneAction(manager, sourceId, action))(
          page,
          request,
        ),
      dealerDragCommit: async (page, drop) => when(dragCommitSchema, dragCommit)(page, drop),
    },
    messages: {
      dealerDragPrepare: when(ofSource, (_, { sourceId }) => dragPrepare(manager, sourceId)),
      dealerDragStart: when(ofSource, (_, { sourceId }) => dragStart(manager, sourceId)),
      dealerDragMove: when(dragMoveSchema, dragMove),
      dealerDragCancel: () => dragCancel(manager),
      dealerPaneSnapshotPainted: when(picturePainted, (_, { sourceId, token }) =>
        markPaneSnapshotPainted(manager, sourceId, token),
      ),
      dealerShellSettlePainted: when(settlePainted, (_, { token }) =>
        acknowledgeShellSettledPaint(manager, token),
      ),
      overlayShowTooltip: when(tooltip, setOverlayTooltip),
      overlayHideTooltip: () => setOverlayTooltip(manager, null),
      overlayShowNotice: when(notice, setOverlayNotice),
      overlayHideNotice: () => setOverlayNotice(manager, null),
    },
  })
}
