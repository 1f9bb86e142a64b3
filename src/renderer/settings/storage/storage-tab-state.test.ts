/*
 * Runs sequences of actions through the storage tab's reducer and checks the resulting state. The
 * cases cover late responses, failed requests and actions that arrive during a cleaning.
 */
import { expect, test } from 'vitest'
import type { RecordingStorageInfo } from '#shared/history/records'
import { formatByteSize } from '../../widgets/byte-size'
import { type StorageTabAction, storageTabReducer, UNKNOWN_STORAGE } from './storage-tab-state'

/**
 * Fills in just the two counts, which are the only sizes the reducer looks at.
 */
const info = (fileCount: number, orphanCount = 0) => ({ fileCount, orphanCount }) as RecordingStorageInfo
/**
 * Applies the actions in order, starting from the state before any request.
 */
const after = (...actions: StorageTabAction[]) => actions.reduce(storageTabReducer, UNKNOWN_STORAGE)

test('the sizes shown are those of the newest request, and stay when a request fails', () => {
  // The response to request 1 arrives both before and after that of request 2, and must be ignored
  // both times.
  const loaded = after(
    { type: 'load', request: 1 },
    { type: 'load', request: 2 },
    { type: 'loaded', request: 1, info: info(1) },
    { type: 'loaded', request: 2, info: info(2) },
    { type: 'loaded', request: 1, info: info(1) },
  )
  expect(loaded).toEqual({ phase: 'ready', request: 2, info: info(2) })
  const failed = [{ type: 'load', request: 3 } as const, { type: 'failed', request: 3 } as const]
  expect(failed.reduce(storageTabReducer, loaded)).toEqual({ phase: 'error', request: 3, info: info(2) })
})

test('recordings are deleted only if there are any, and no other request starts meanwhile', () => {
  const ready = after({ type: 'load', request: 1 }, { type: 'loaded', request: 1, info: info(3) })
  // toBe requires the very same object, which shows that the action was ignored. Here there are 3
  // files but no leftover ones.
  expect(storageTabReducer(ready, { type: 'cleanOrphans.start' })).toBe(ready)
  const cleaning = storageTabReducer(ready, { type: 'cleanAll.start' })
  expect(cleaning.phase).toBe('cleaning_all')
  expect(storageTabReducer(cleaning, { type: 'cleanAll.start' })).toBe(cleaning)
  expect(storageTabReducer(cleaning, { type: 'load', request: 2 })).toBe(cleaning)
  expect(storageTabReducer(cleaning, { type: 'clean.failed' })).toEqual(ready)
  expect(storageTabReducer(cleaning, { type: 'clean.finished', info: info(0) }).info).toEqual(info(0))
})

// Bytes have no decimals, KB and MB have one, and GB has two: 1536 / 1024 gives 1.5 KB.
test.each([
  [0, '0 B'],
  [1023, '1023 B'],
  [1536, '1.5 KB'],
  [5 * 1024 ** 2, '5.0 MB'],
  [2.25 * 1024 ** 3, '2.25 GB'],
])('%d bytes are %s', (bytes, text) => expect(formatByteSize(bytes)).toBe(text))
