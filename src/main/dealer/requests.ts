import { type DealerCommand, dealerCommandSchema } from '#shared/dealer/protocol'
import { DEFAULT_SETTINGS } from '#shared/settings/schema'
import { broadcastSnapshot, buildSnapshot } from '../base/host'
import type { PageHandlers } from '../base/requests'
import { mainState } from '../base/state'
import type { SettingsStore } from '../settings/settings-store'
import type { DealerClient } from './client'
import type { DealerSearch } from './search'

interface RequestServices {
  client: Pick<DealerClient, 'sendDealerCommand' | 'closeDealerWindows'>
  search: Pick<DealerSearch, 'openDealerWindows'>
  settings: Pick<SettingsStore, 'read'>
}

/** Answers the application's pages about the parallel search. The helper answers those of the workspace. */
export function dealerRequests({ client, search, settings }: RequestServices): PageHandlers {
  /** Sends a valid command to the helper if the workspace is open. */
  const send = (command: DealerCommand) => {
    const { data } = dealerCommandSchema.safeParse(command)
    if (data) client.sendDealerCommand(data)
  }
  const sendAndAnswer = (command: DealerCommand) => {
    send(command)
    return buildSnapshot()
  }
  return {
    requests: {
      async testDealerSearch(_page, query) {
        void search.openDealerWindows(query, await settings.read().catch(() => DEFAULT_SETTINGS))
        return buildSnapshot()
      },
      closeDealerWindows() {
        client.closeDealerWindows()
        return buildSnapshot()
      },
      clearDealerSession: () => ({ ok: false, error: 'Sites keep their sign-ins in the search workspace' }),
      expandDealerSource: (_page, sourceId) => sendAndAnswer({ kind: 'expand', sourceId }),
      collapseDealerWorkspace: () => sendAndAnswer({ kind: 'collapse' }),
      openDealerExternalSource: (_page, sourceId) => send({ kind: 'open-external', sourceId }),
      closeDealerSource: (_page, sourceId) => sendAndAnswer({ kind: 'close', sourceId }),
      dealerPaneAction: (_page, request) => sendAndAnswer({ kind: 'perform-pane-action', ...request }),
      dealerDragCommit(_page, drop) {
        send({ kind: 'drag-commit', ...drop })
        return mainState.lastBroadcastedSnapshot ?? buildSnapshot()
      },
    },
    messages: {
      dealerDragPrepare: (_page, { sourceId }) => send({ kind: 'drag-prepare', sourceId }),
      dealerDragStart: (_page, { sourceId }) => send({ kind: 'drag-start', sourceId }),
      dealerDragMove: (_page, move) => send({ kind: 'drag-move', ...move }),
      dealerDragCancel() {
        send({ kind: 'drag-cancel' })
        void broadcastSnapshot()
      },
      overlayShowTooltip: (_page, tooltip) => send({ kind: 'set-overlay-tooltip', tooltip }),
      overlayHideTooltip: () => send({ kind: 'set-overlay-tooltip', tooltip: null }),
    },
  }
}
