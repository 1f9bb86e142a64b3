/*
 * Runs a replay and collects its results in two ways: one by one from progress events, then as the
 * complete list the request returns. Each start clears the previous records and error.
 */
import { useState } from 'react'
import type { ReplayAsrRequest } from '#shared/dev/records'
import { useDesktopApi } from '../base/BridgeGate'
import type { ReplayRunRecord } from './replay-summary'

/** Replays a recording. `records` are the runs that have ended so far. */
export function useReplay() {
  const dev = useDesktopApi().__dev
  const [request, setRequest] = useState<ReplayAsrRequest | null>(null)
  const [records, setRecords] = useState<readonly ReplayRunRecord[]>([])
  const [isRunning, setRunning] = useState(false)
  const [error, setError] = useState<string | null>(null)

  const start = async (wanted: ReplayAsrRequest) => {
    if (!dev) return setError('__dev.replayAsr unavailable (production build?)')
    setRequest(wanted)
    setRecords([])
    setError(null)
    setRunning(true)
    // Subscribes before the request starts, so that early runs are not missed. The updater form
    // matters because several records may arrive between two renders.
    const stopListening = dev.onReplayAsrProgress(record => setRecords(known => withRecord(known, record)))
    try {
      const { runs } = await dev.replayAsr(wanted)
      // The final list replaces the collected one, filling any gaps. If the request fails, the
      // records received so far stay.
      setRecords(inOrder(runs))
    } catch (failure) {
      setError(failure instanceof Error ? failure.message : String(failure))
    } finally {
      stopListening()
      setRunning(false)
    }
  }
  return { request, records, isRunning, error, start }
}

/**
 * A second record with a known `index` is ignored.
 */
function withRecord(known: readonly ReplayRunRecord[], record: ReplayRunRecord): readonly ReplayRunRecord[] {
  return known.some(({ index }) => index === record.index) ? known : inOrder([...known, record])
}

function inOrder(records: readonly ReplayRunRecord[]): ReplayRunRecord[] {
  return records.toSorted((a, b) => a.index - b.index)
}
