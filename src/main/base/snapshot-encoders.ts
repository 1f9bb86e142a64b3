import type { AppWindow, Page } from '#desktop/contract'
import { type Snapshot, SnapshotEnvelopeEncoder } from '#shared/snapshot/envelope'
import type { SnapshotEnvelope } from '#shared/snapshot/schema'
import { sendToWindow } from './send-to-page'

const encodersOfPages = new WeakMap<Page, Map<string, SnapshotEnvelopeEncoder>>()

/** What brings this page from the last snapshot it got on the channel to this one. */
export function encodeSnapshotFor(page: Page, channel: string, snapshot: Snapshot): SnapshotEnvelope {
  const encoders = encodersOf(page)
  const encoder = encoders.get(channel) ?? new SnapshotEnvelopeEncoder()
  encoders.set(channel, encoder)
  return encoder.encode(snapshot)
}

function encodersOf(page: Page): Map<string, SnapshotEnvelopeEncoder> {
  const known = encodersOfPages.get(page)
  if (known) return known
  const encoders = new Map<string, SnapshotEnvelopeEncoder>()
  encodersOfPages.set(page, encoders)
  // A page that loads again holds nothing: its next snapshots must stand alone.
  page.onLoadStarted(() => encoders.clear())
  return encoders
}

/** A page that misses the envelope notices it at the next one and asks for a whole snapshot. */
export function sendEncodedSnapshot(window: AppWindow | null, channel: string, snapshot: Snapshot): void {
  if (!window || window.isDestroyed() || window.page.isDestroyed()) return
  sendToWindow(window, channel, encodeSnapshotFor(window.page, channel, snapshot))
}
