import { connect } from 'node:net'
import {
  DEALER_PROTOCOL_VERSION,
  type DealerCommand,
  type DealerEvent,
  DealerLineDecoder,
  dealerCommandSchema,
  encodeDealerEnvelope,
  toDealerSocketPath,
} from '#shared/dealer/protocol'
import { applicationLog, logError } from '../../main/base/log'

/**
 * Sends an event to the application. Events sent after the connection was closed are dropped. With `id`, the
 * event is the reply to the command with that id.
 */
export type SendDealerEvent = (event: DealerEvent, id?: string) => void

interface Listener {
  onCommand(command: DealerCommand, id: string | undefined): void
  /** Called when the connection to the application is closed. The helper never reconnects. */
  onClosed(): void
}

export function connectDealerSocket(address: string, { onCommand, onClosed }: Listener): SendDealerEvent {
  const decoder = new DealerLineDecoder(applicationLog)
  const socket = connect(toDealerSocketPath(address, process.platform)).setEncoding('utf8')

  const sendDealerEvent: SendDealerEvent = (event, id) => {
    if (socket.destroyed) return
    try {
      socket.write(encodeDealerEnvelope(event, id))
    } catch (error) {
      logError('[dealer-helper] write failed', error)
    }
  }

  socket.on('connect', () =>
    sendDealerEvent({ kind: 'ready', pid: process.pid, protocolVersion: DEALER_PROTOCOL_VERSION }),
  )
  socket.on('data', chunk => {
    for (const { id, payload } of decoder.push(String(chunk))) {
      const { data: command, error } = dealerCommandSchema.safeParse(payload)
      if (command) onCommand(command, id)
      // Log only the error and the kind of the command: the rest of it may be private.
      else logError('[dealer-helper] invalid command payload', error.message, payload.kind)
    }
  })
  socket.on('error', error => logError('[dealer-helper] socket error', error))
  socket.on('close', () => {
    console.warn('[dealer-helper] socket closed, quitting')
    onClosed()
  })
  return sendDealerEvent
}
