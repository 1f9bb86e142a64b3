// The sounds that tell when the microphone opens and closes. The page of the main window plays them.
import { randomUUID } from 'node:crypto'
import type { AppWindow } from '#desktop/contract'
import { endsWithin } from '../../base/ends-within'
import { sendEvent } from '../../base/requests'

const CUE_ACK_TIMEOUT_MS = 350

const awaited = new Map<string, () => void>()

/** Plays the start or the end sound. Resolves when the page has played it, or after a short timeout. */
export async function playRecordingCue(
  kind: 'start' | 'end',
  { enabled, window }: { enabled: boolean; window: AppWindow | null },
): Promise<void> {
  if (!enabled) return
  const requestId = randomUUID()
  const isPlayed = new Promise<void>(resolve => awaited.set(requestId, resolve))
  if (sendEvent(window, 'playRecordingSound', { kind, requestId })) {
    await endsWithin(CUE_ACK_TIMEOUT_MS, isPlayed)
  }
  awaited.delete(requestId)
}

export function recordingCuePlayed({ requestId }: { requestId: string }): void {
  awaited.get(requestId)?.()
}
