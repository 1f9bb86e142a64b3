import type { AppWindow, Page } from '#desktop/contract'
import { EVENT_CHANNELS } from '#shared/ipc/channels'
import type { PhrasesSnapshot } from '#shared/phrases/records'
import {
  type EncodeOptions,
  type Snapshot,
  SnapshotEnvelopeEncoder,
  type SnapshotRevisionStamp,
} from '#shared/snapshot/envelope'
import type { AppSnapshot } from '#shared/snapshot/records'
import type { SnapshotEnvelope } from '#shared/snapshot/schema'
import { sendToWindow } from './send-to-page'
import { mainState } from './state'

const encodersOfPages = new WeakMap<Page, Map<string, SnapshotEnvelopeEncoder>>()

/** Encodes the difference between this snapshot and the last one that the page got on the channel. */
export function encodeSnapshotFor(
  page: Page,
  channel: string,
  snapshot: Snapshot,
  options?: EncodeOptions,
): SnapshotEnvelope {
  const encoders = encodersOf(page)
  const encoder = encoders.get(channel) ?? new SnapshotEnvelopeEncoder()
  encoders.set(channel, encoder)
  const isOverlay = page === mainState.hudWindow?.page || page === mainState.capsuleWindow?.page
  const showsLists = !isOverlay || channel !== EVENT_CHANNELS.snapshot
  return encoder.encode(showsLists ? snapshot : { ...snapshot, ...NO_LISTS }, options)
}

/** Overlays get no notes and no history: the HUD shows none, and the capsule has snapshots of its own. */
const NO_LISTS = { notes: [], history: [], folders: [] }

/**
 * Encodes the answer to a page's request. A snapshot in it, alone or as the member `snapshot`, carries only
 * what the page lacks.
 */
export function encodeAnswerFor(page: Page, answer: unknown): unknown {
  const encode = (value: unknown) => {
    if (isAppSnapshot(value)) return encodeSnapshotFor(page, EVENT_CHANNELS.snapshot, value)
    return isPhrasesSnapshot(value) ? encodeSnapshotFor(page, EVENT_CHANNELS.phrasesChanged, value) : value
  }
  return answer instanceof Object && 'snapshot' in answer
    ? { ...answer, snapshot: encode(answer.snapshot) }
    : encode(answer)
}

function isPhrasesSnapshot(value: unknown): value is PhrasesSnapshot {
  return value instanceof Object && 'phrases' in value && 'sync' in value
}

function isAppSnapshot(value: unknown): value is AppSnapshot & SnapshotRevisionStamp {
  return value instanceof Object && '__nuvSnapshotRevision' in value && 'history' in value
}

function encodersOf(page: Page): Map<string, SnapshotEnvelopeEncoder> {
  const known = encodersOfPages.get(page)
  if (known) return known
  const encoders = new Map<string, SnapshotEnvelopeEncoder>()
  encodersOfPages.set(page, encoders)
  // A page that reloads has lost its last snapshot, so the next one has to be complete.
  page.onLoadStarted(() => encoders.clear())
  return encoders
}

/**
 * Sends a snapshot to a window. A page that misses one notices this at the next one, and requests what it
 * lacks.
 */
export function sendEncodedSnapshot(window: AppWindow | null, channel: string, snapshot: Snapshot): void {
  if (!window || window.isDestroyed() || window.page.isDestroyed()) return
  sendToWindow(window, channel, encodeSnapshotFor(window.page, channel, snapshot))
}
