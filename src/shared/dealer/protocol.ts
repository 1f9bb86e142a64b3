// Protocol between the application and the helper process of the parallel search: one JSON envelope a line,
// with a command for the helper or an event for the application.
import { z } from 'zod'
import { pointSchema, rectangleSchema } from '../geometry'
import { dealerSearchSourceSchema, dealerSourceIdSchema } from '../settings/schema'
import { appSnapshotSchema } from '../snapshot/records'
import {
  dealerDragLoadProfileSchema,
  dealerDragPerfReportSchema,
  dealerPaneActionSchema,
  dealerQueryOverridesSchema,
  dealerStateSchema,
} from './records'

export const DEALER_PROTOCOL_VERSION = 2

const countSchema = z.int().nonnegative()
const sourceId = dealerSourceIdSchema

/** Text selected in a site that the user sends to the notes. */
export const dealerSelectionPayloadSchema = z.object({
  sourceId,
  selectionText: z.string(),
  sourceUrl: z.string(),
  sourceTitle: z.string(),
})
export type DealerSelectionPayload = z.infer<typeof dealerSelectionPayloadSchema>

const paneSizeSchema = z.object({ width: z.number().positive(), height: z.number().positive() })

const tooltipRequestSchema = z.object({
  bubbleRect: rectangleSchema,
  content: z.string(),
  shortcut: z.array(z.string()),
})

const bare = <Kind extends string>(kind: Kind) => z.object({ kind: z.literal(kind) })
const ofSource = <Kind extends string>(kind: Kind) => z.object({ kind: z.literal(kind), sourceId })

export const dealerCommandSchema = z.discriminatedUnion('kind', [
  bare('ping'),
  bare('shutdown'),
  z.object({
    kind: z.literal('open-windows'),
    query: z.string(),
    sources: z.array(dealerSearchSourceSchema),
    queryOverrides: dealerQueryOverridesSchema.optional(),
  }),
  bare('close-all'),
  bare('reflow'),
  bare('reconcile-display'),
  ofSource('expand'),
  bare('collapse'),
  ofSource('open-external'),
  ofSource('close'),
  z.object({
    kind: z.literal('snapshot'),
    // By the revision, the helper's pages recognise the newer of two snapshots.
    snapshot: appSnapshotSchema.extend({ __nuvSnapshotRevision: z.int().positive().optional() }),
  }),
  ofSource('drag-prepare'),
  ofSource('drag-start'),
  ofSource('drag-move').extend({
    frameBounds: rectangleSchema,
    seq: countSchema,
    rendererSentAt: z.number(),
  }),
  ofSource('drag-commit').extend({
    finalFrameBounds: rectangleSchema,
    lastSeq: countSchema,
    rendererSentAt: z.number(),
  }),
  bare('drag-cancel'),
  bare('debug-perf-clear'),
  z.object({ kind: z.literal('debug-perf-report-request'), requestId: z.string() }),
  ofSource('debug-simulate-drag').extend({
    requestId: z.string(),
    points: z.array(pointSchema).min(1),
    paneSize: paneSizeSchema,
    commit: z.boolean(),
  }),
  z.object({ kind: z.literal('debug-set-load-profile'), profile: dealerDragLoadProfileSchema }),
  z.object({ kind: z.literal('set-overlay-tooltip'), tooltip: tooltipRequestSchema.nullable() }),
  ofSource('perform-pane-action').extend({ action: z.union([dealerPaneActionSchema, z.literal('focus')]) }),
  z.object({ kind: z.literal('cycle-focus'), delta: z.union([z.literal(1), z.literal(-1)]) }),
  bare('toggle-expanded'),
  bare('reopen-last-closed'),
  /** Pastes a text into a site. The helper answers with `paste-into-pane-result` and the same envelope id. */
  ofSource('paste-into-pane').extend({ pageX: z.number(), pageY: z.number(), text: z.string() }),
  z.object({ kind: z.literal('shell-toast'), message: z.string() }),
])
export type DealerCommand = z.infer<typeof dealerCommandSchema>

export const dealerEventSchema = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('ready'), pid: z.number(), protocolVersion: z.number() }),
  bare('pong'),
  z.object({ kind: z.literal('state-changed'), state: dealerStateSchema }),
  /** The last window is closed, and the helper is about to end. */
  bare('windows-closed'),
  z.object({ kind: z.literal('send-to-notes'), payload: dealerSelectionPayloadSchema }),
  /** `success` is `null` when another window is in front of the site at the point of the paste. */
  z.object({ kind: z.literal('paste-into-pane-result'), success: z.boolean().nullable() }),
  z.object({
    kind: z.literal('debug-perf-report-result'),
    requestId: z.string(),
    report: dealerDragPerfReportSchema,
  }),
  z.object({
    kind: z.literal('debug-simulate-drag-result'),
    requestId: z.string(),
    ok: z.boolean(),
    appliedMoves: countSchema,
  }),
])
export type DealerEvent = z.infer<typeof dealerEventSchema>

const dealerEnvelopeSchema = z.object({
  protocolVersion: z.literal(DEALER_PROTOCOL_VERSION),
  /** Id of a command that expects a reply. The reply has the same id. */
  id: z.string().optional(),
  payload: z.looseObject({}),
})
/** Envelope with an unvalidated payload: the helper parses it as a command, the application as an event. */
export type DealerEnvelope = z.infer<typeof dealerEnvelopeSchema>

export function encodeDealerEnvelope(payload: DealerCommand | DealerEvent, id?: string): string {
  return `${JSON.stringify({ protocolVersion: DEALER_PROTOCOL_VERSION, id, payload })}\n`
}

/**
 * Decodes the messages of one connection. Takes text: the socket needs an encoding, so that a character split
 * between two chunks is put together.
 */
export class DealerLineDecoder {
  #unfinished = ''

  constructor(private readonly log: { warn(message: string, ...details: unknown[]): void }) {}

  push(chunk: string): DealerEnvelope[] {
    const lines = (this.#unfinished + chunk).split('\n')
    this.#unfinished = lines.pop()!
    return lines.flatMap(line => (line.trim() ? this.#decode(line.trim()) : []))
  }

  #decode(line: string): DealerEnvelope[] {
    try {
      return [dealerEnvelopeSchema.parse(JSON.parse(line))]
    } catch (error) {
      this.log.warn('[dealer-ipc] drop malformed envelope', error, line)
      return []
    }
  }
}

const PIPE_PREFIX = '\\\\.\\pipe\\'

/**
 * Returns the socket's path for both processes: on Windows a named pipe, as Node has no socket files there.
 */
export function toDealerSocketPath(address: string, platform: string): string {
  if (platform !== 'win32' || address.startsWith(PIPE_PREFIX)) return address
  return PIPE_PREFIX + address.replaceAll(/[\\/:]/g, '_')
}
