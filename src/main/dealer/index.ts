// Parallel search, code name "dealer": one spoken question goes to several outside sites at once. They open
// in the user's browser, or side by side in a workspace that the helper process shows.
import type { Desktop, DropPoint } from '#desktop/contract'
import type { AuthorizedClient } from '../backend/authorized-client'
import type { Serving } from '../base/feature'
import type { NotesStore } from '../database/stores'
import type { SettingsStore } from '../settings/settings-store'
import { DealerClient, findDealerPaneAtScreenPoint, resetDealerState } from './client'
import { dealerDeveloperRequests, emptyDealerDragPerfReport } from './developer-requests'
import { DealerEvents, type SimulatedDragResult } from './events'
import { resolveDealerLaunch } from './helper/launch'
import { DealerProcessManager } from './helper/process-manager'
import { resolveDealerSocketPath } from './helper/socket-path'
import { PendingAnswers } from './pending-answers'
import { transformDealerQueries } from './query-transform'
import { dealerRequests } from './requests'
import { DealerSearch } from './search'
import { DealerStress } from './stress'

const GRACE_MS = 500
const GRACE_FOR_UPDATE_MS = 150

interface DealerServices {
  desktop: Pick<Desktop, 'app' | 'outside' | 'screen'>
  settings: Pick<SettingsStore, 'read'>
  notes: Pick<NotesStore, 'append'>
  backend: Pick<AuthorizedClient, 'request'>
}

export interface Dealer {
  feature: Serving<'sendDealerCommand'>
  /**
   * Pastes a text into the site that the user sees at this point of the display. Resolves to false when the
   * site didn't take the text, and to `null` when there is no site or another window in front of it.
   */
  pasteIntoSite(point: DropPoint, text: string): Promise<boolean | null>
}

export function createDealer({ desktop, settings, notes, backend }: DealerServices): Dealer {
  const { app, outside, screen } = desktop
  const helper = new DealerProcessManager({
    launch: resolveDealerLaunch(app),
    socketPath: resolveDealerSocketPath(app.folder('user-data')),
    introduction: () => client.introduction(),
    onEvent: event => events.handleDealerHelperEvent(event),
    onExit: (code, signal) => events.handleDealerHelperExit(code, signal),
  })
  const client = new DealerClient(helper)
  const perfReports = new PendingAnswers('perf', emptyDealerDragPerfReport(), 1_000)
  const simulatedDrags = new PendingAnswers<SimulatedDragResult>(
    'simulate',
    { ok: false, appliedMoves: 0 },
    30_000,
  )
  const events = new DealerEvents({ client, notes, perfReports, simulatedDrags })
  const search = new DealerSearch({
    client,
    settings,
    outside,
    transformDealerQueries: (query, current) => transformDealerQueries(backend, query, current),
  })
  const stress = new DealerStress({ client, search, settings })
  const { requests, messages } = dealerRequests({ client, search, settings })
  const forDevelopers = app.isPackaged
    ? {}
    : dealerDeveloperRequests({ client, stress, perfReports, simulatedDrags })

  return {
    async pasteIntoSite(point, text) {
      const { scaleFactor } = screen.displayNearest(point)
      const place = findDealerPaneAtScreenPoint({ x: point.x / scaleFactor, y: point.y / scaleFactor })
      return place && client.pasteTextIntoDealerPane(place, text)
    },
    feature: {
      name: 'dealer',
      host: { sendDealerCommand: command => client.sendDealerCommand(command) },
      textDestination: { action: 'dealer', take: dictated => search.searchFor(dictated) },
      requests: { ...requests, ...forDevelopers },
      messages,
      snapshotSent: snapshot => client.sendDealerSnapshot(snapshot),
      // Demo mode has its own data: close the workspace, whose questions belong to the data before.
      demoModeChanged: () => client.closeDealerWindows(),
      displaysChanged: () => void client.sendDealerCommand({ kind: 'reconcile-display' }),
      stop: () => stress.stopDealerStress(),
      async shutDown({ forUpdate }) {
        await helper.shutdown(forUpdate ? GRACE_FOR_UPDATE_MS : GRACE_MS)
        resetDealerState()
      },
      kill: () => helper.forceKillSync(),
    },
  }
}
