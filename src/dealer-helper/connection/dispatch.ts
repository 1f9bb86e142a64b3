import type { DealerCommand } from '#shared/dealer/protocol'
import { logError } from '../../main/base/log'
import { setDragLoadProfile } from '../drag/load-profiles'
import { dragCancel, dragCommit, dragMove, dragStart } from '../drag/pane-drag'
import { dragPrepare } from '../drag/pane-snapshots'
import { clearDragPerf, getDragPerfReport, simulateDragForPerf } from '../drag/perf-runs'
import { setOverlayTooltip } from '../overlay/overlay'
import { close, restoreClosedPane } from '../panes/closing'
import {
  cycleFocusedPane,
  openExternal,
  performPaneAction,
  toggleActiveExpanded,
} from '../panes/pane-actions'
import { pasteIntoPaneBySourceId } from '../panes/paste'
import { collapse, expand, reconcileToCurrentDisplay, reflowWindows } from '../workspace/arrange'
import { closeAll, openWindows } from '../workspace/opening'
import { sendSnapshot, sendToast } from '../workspace/snapshots'
import type { DealerWindowManager } from '../workspace/window-manager'
import type { SendDealerEvent } from './socket'

interface DealerHelper {
  sendDealerEvent: SendDealerEvent
  /** Returns the window manager; `null` until the first snapshot or search arrives. */
  manager(): DealerWindowManager | null
  getDealerWindowManager(): DealerWindowManager
  quit(): void
}

type Kind = DealerCommand['kind']
type CommandOf<K extends Kind> = Extract<DealerCommand, { kind: K }>

/** Commands that get an answer even without an open workspace, since the application waits for it. */
type Answered = 'paste-into-pane' | 'debug-simulate-drag'

type RunCommand<K extends Kind> = (
  manager: DealerWindowManager,
  command: CommandOf<K>,
  sendDealerEvent: SendDealerEvent,
) => void

type WorkspaceCommands = {
  [K in Exclude<Kind, Answered | 'ping' | 'shutdown' | 'snapshot' | 'open-windows'>]: RunCommand<K>
}

const WORKSPACE_COMMANDS: WorkspaceCommands = {
  'shell-toast': (manager, { message }) => sendToast(manager, message),
  'close-all': closeAll,
  reflow: reflowWindows,
  'reconcile-display': reconcileToCurrentDisplay,
  expand: (manager, { sourceId }) => expand(manager, sourceId),
  collapse,

  'open-external': (manager, { sourceId }) => openExternal(manager, sourceId),
  close: (manager, { sourceId }) => close(manager, sourceId),
  'perform-pane-action': (manager, { sourceId, action }) => performPaneAction(manager, sourceId, action),
  'cycle-focus': (manager, { delta }) => cycleFocusedPane(manager, delta),
  'toggle-expanded': toggleActiveExpanded,
  'reopen-last-closed': restoreClosedPane,
  'set-overlay-tooltip': (manager, { tooltip }) => setOverlayTooltip(manager, tooltip),

  'drag-prepare': (manager, { sourceId }) => dragPrepare(manager, sourceId),
  'drag-start': (manager, { sourceId }) => dragStart(manager, sourceId),
  'drag-move': (manager, { kind, ...move }) => dragMove(manager, move),
  'drag-commit': (manager, { kind, ...drop }) => dragCommit(manager, drop),
  'drag-cancel': dragCancel,

  'debug-perf-clear': clearDragPerf,
  'debug-perf-report-request': (manager, { requestId }, sendDealerEvent) =>
    sendDealerEvent({ kind: 'debug-perf-report-result', requestId, report: getDragPerfReport(manager) }),
  'debug-set-load-profile': (manager, { profile }) => setDragLoadProfile(manager, profile),
}

export function dispatchDealerCommand(
  command: DealerCommand,
  id: string | undefined,
  helper: DealerHelper,
): void {
  const { sendDealerEvent } = helper
  const manager = helper.manager()
  switch (command.kind) {
    case 'ping':
      sendDealerEvent({ kind: 'pong' })
      break
    case 'shutdown':
      console.info('[dealer-helper] received shutdown, quitting')
      helper.quit()
      break
    case 'snapshot':
      // Creates the window manager if needed: the first snapshot arrives before the first window, which needs
      // its theme and language.
      sendSnapshot(helper.getDealerWindowManager(), command.snapshot)
      break
    case 'open-windows':
      openWindows(helper.getDealerWindowManager(), command.query, command.sources, command.queryOverrides)
      break
    case 'paste-into-pane':
      void paste(manager, command).then(success => {
        if (id) sendDealerEvent({ kind: 'paste-into-pane-result', success }, id)
      })
      break
    case 'debug-simulate-drag':
      void simulateDrag(manager, command).then(result =>
        sendDealerEvent({
          kind: 'debug-simulate-drag-result',
          requestId: command.requestId,
          ...result,
        }),
      )
      break
    default: {
      const run = WORKSPACE_COMMANDS[command.kind] as RunCommand<Kind>
      if (manager) run(manager, command, sendDealerEvent)
    }
  }
}

async function paste(
  manager: DealerWindowManager | null,
  { sourceId, pageX, pageY, text }: CommandOf<'paste-into-pane'>,
): Promise<boolean | null> {
  try {
    return manager !== null && (await pasteIntoPaneBySourceId(manager, sourceId, pageX, pageY, text))
  } catch (error) {
    logError('[dealer-helper] paste failed', error)
    return false
  }
}

async function simulateDrag(
  manager: DealerWindowManager | null,
  drag: CommandOf<'debug-simulate-drag'>,
): Promise<{ ok: boolean; appliedMoves: number }> {
  const failure = { ok: false, appliedMoves: 0 }
  try {
    return manager ? await simulateDragForPerf(manager, drag) : failure
  } catch (error) {
    logError('[dealer-helper] debug simulate drag failed', error)
    return failure
  }
}
