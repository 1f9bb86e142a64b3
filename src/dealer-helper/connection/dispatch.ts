import type { DealerCommand } from '#shared/dealer/protocol'
import type { DealerWindowManager } from '../workspace/window-manager'
import type { SendDealerEvent } from './socket'

interface DealerHelper {
  sendDealerEvent: SendDealerEvent
  getDealerWindowManager(): DealerWindowManager
  quit(): void
}

export function dispatchDealerCommand(
  command: DealerCommand,
  { sendDealerEvent, getDealerWindowManager, quit }: DealerHelper,
): void {
  if (command.kind === 'open-windows') getDealerWindowManager()
  if (command.kind === 'ping') sendDealerEvent({ kind: 'pong' })
  if (command.kind === 'shutdown') {
    console.info('[dealer-helper] received shutdown, quitting')
    quit()
  }
}
