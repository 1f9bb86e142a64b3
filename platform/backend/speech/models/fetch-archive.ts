import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { type FileHandle, open, rm } from 'node:fs/promises'
import { pipeline } from 'node:stream/promises'
import { setTimeout as wait } from 'node:timers/promises'
import { fetchThrough, type Proxies } from '#shared/fetch-outside'
import type { PublishedModel } from '#shared/speech-models/published'
import { FetchFailure } from './fetch-failure'

/** A connection that delivers no data for this long is closed. */
const IDLE_LIMIT_MS = 30_000
/**
 * Pauses before each retry of an interrupted download. A computer that was asleep has its network back within
 * this time; a longer outage is reported to the application.
 */
const PAUSES_MS = [1_000, 2_000, 4_000, 8_000, 16_000]

export type ArchiveRequest = {
  url: string
  /** File for the archive. If an earlier download has left a part in it, only the rest is requested. */
  file: string
  expected: Pick<PublishedModel, 'bytes' | 'sha256'>
  proxies?: Proxies
  signal: AbortSignal
  onProgress(receivedBytes: number): void
}

/** Downloads an archive. Resolves when the file is complete and has the published checksum. */
export async function fetchArchive(request: ArchiveRequest): Promise<void> {
  const { file, expected, signal, onProgress } = request
  const handle = await open(file, 'a', 0o600)
  try {
    let { size } = await handle.stat()
    // No retries until some data has arrived: without a network, the user should learn that at once.
    let pauses: number[] = []
    while (size < expected.bytes) {
      onProgress(size)
      const failure = await fetchRest(request, handle, size).catch((error: unknown) => error)
      const before = size
      ;({ size } = await handle.stat())
      if (size === expected.bytes) break
      if (size > before) pauses = [...PAUSES_MS]
      const pause = pauses.shift()
      const mayGoOn = pause && (!failure || isNetworkFailure(failure)) && !signal.aborted
      if (!mayGoOn) throw failure ?? new FetchFailure('no-network')
      await wait(pause, undefined, { signal })
    }
    await handle.sync()
  } finally {
    await handle.close()
  }
  if ((await sha256Of(file, signal)) === expected.sha256) return
  await rm(file)
  throw new FetchFailure('damaged')
}

const isNetworkFailure = (error: unknown) => error instanceof FetchFailure && error.reason === 'no-network'

async function fetchRest(
  { url, expected, proxies = {}, signal, onProgress }: ArchiveRequest,
  handle: FileHandle,
  start: number,
): Promise<void> {
  const connection = new AbortController()
  const hangUp = () => connection.abort()
  const idle = setTimeout(hangUp, IDLE_LIMIT_MS)
  const overNetwork = <Result>(step: Promise<Result>) =>
    step.catch(cause => {
      throw new FetchFailure('no-network', { cause })
    })
  try {
    const headers = { 'accept-encoding': 'identity', ...(start > 0 && { range: `bytes=${start}-` }) }
    const response = await overNetwork(
      fetchThrough(proxies, url, { headers, signal: AbortSignal.any([signal, connection.signal]) }),
    )
    let received = firstByte(response, start, expected.bytes)
    if (received < start) await handle.truncate()
    const pieces = response.body![Symbol.asyncIterator]()
    for (;;) {
      const { value: piece, done } = await overNetwork(pieces.next())
      if (done) return
      idle.refresh()
      received += piece.length
      if (received > expected.bytes) throw new FetchFailure('damaged')
      await handle.writeFile(piece)
      onProgress(received)
    }
  } finally {
    clearTimeout(idle)
    hangUp()
  }
}

/**
 * The position in the archive at which a response begins: `start`, or 0 if the server can't continue a
 * download. Throws for any other response, such as the sign-in page of a hotel's network, so that it doesn't
 * overwrite what was already downloaded.
 */
function firstByte({ status, headers }: Response, start: number, size: number): number {
  if (status === 206 && headers.get('content-range')?.startsWith(`bytes ${start}-`)) return start
  const length = headers.get('content-length')
  if (status === 200 && (!length || Number(length) === size)) return 0
  throw new FetchFailure('refused', { cause: `HTTP ${status}, ${length} bytes` })
}

async function sha256Of(file: string, signal: AbortSignal): Promise<string> {
  const hash = createHash('sha256')
  await pipeline(createReadStream(file), hash, { signal })
  return hash.digest('hex')
}
