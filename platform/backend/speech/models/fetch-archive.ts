import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { type FileHandle, open, rm } from 'node:fs/promises'
import { pipeline } from 'node:stream/promises'
import { setTimeout as wait } from 'node:timers/promises'
import { fetchThrough, type Proxies } from '#shared/fetch-outside'
import type { PublishedModel } from '#shared/speech-models/published'
import { FetchFailure } from './fetch-failure'

/** Longer without a single byte, and a connection is given up. */
const IDLE_LIMIT_MS = 30_000
/**
 * Before each further try when a line has broken. A computer that slept has its network back by then, and of a longer
 * outage the application hears.
 */
const PAUSES_MS = [1_000, 2_000, 4_000, 8_000, 16_000]

export type ArchiveRequest = {
  url: string
  /** What it has of an earlier fetch isn't fetched again. */
  file: string
  expected: Pick<PublishedModel, 'bytes' | 'sha256'>
  proxies?: Proxies
  signal: AbortSignal
  onProgress(receivedBytes: number): void
}

/** Settles when the file is the published one, byte for byte. */
export async function fetchArchive(request: ArchiveRequest): Promise<void> {
  const { file, expected, signal, onProgress } = request
  const handle = await open(file, 'a', 0o600)
  try {
    let { size } = await handle.stat()
    // Where nothing comes from the beginning, nobody has to wait to be told.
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
 * With which byte an answer begins: the one that was asked for, or the first, where a server can't do better. What
 * else answers, as the sign-in page of a hotel, costs nothing of what is there.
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
