/*
 * Tests the line protocol on plain strings, without a socket or a helper process: encoding and
 * decoding of envelopes, the snapshot command, and socket paths.
 */
import { expect, test, vi } from 'vitest'
import { sampleSnapshot } from '../../main/base/testing/sample-snapshot'
import { DealerLineDecoder, dealerCommandSchema, encodeDealerEnvelope, toDealerSocketPath } from './protocol'

test('messages arrive whole and in order wherever the stream is cut, and an invalid line affects no other', () => {
  const warn = vi.fn()
  const lines = [
    encodeDealerEnvelope({ kind: 'shell-toast', message: '两\n行' }, 'req-1'),
    '\r\n  \n',
    '{"protocolVersion":3,"payload":{"kind":"ping"}}\n',
    'no JSON\n',
    encodeDealerEnvelope({ kind: 'ping' }),
  ].join('')
  // Size 1 cuts at every position, even inside `\r\n`; the last size delivers all lines in one
  // chunk.
  for (const size of [1, 7, lines.length]) {
    const decoder = new DealerLineDecoder({ warn })
    const chunks = Array.from({ length: Math.ceil(lines.length / size) }, (_, index) =>
      lines.slice(index * size, (index + 1) * size),
    )
    expect(chunks.flatMap(chunk => decoder.push(chunk))).toEqual([
      { protocolVersion: 2, id: 'req-1', payload: { kind: 'shell-toast', message: '两\n行' } },
      { protocolVersion: 2, payload: { kind: 'ping' } },
    ])
  }
  // In each of the three runs, the line with version 3 and the one without JSON warn once. Blank
  // lines are skipped silently.
  expect(warn).toHaveBeenCalledTimes(2 * 3)
})

// Zod objects drop unknown keys, so the revision survives only because the command's schema
// declares it.
test('a snapshot keeps its revision on the way to the helper', () => {
  const snapshot = { ...sampleSnapshot(), __nuvSnapshotRevision: 7 }
  expect(dealerCommandSchema.parse({ kind: 'snapshot', snapshot })).toMatchObject({
    snapshot: { __nuvSnapshotRevision: 7 },
  })
})

// The colon and each backslash become an underscore, so `C:\` turns into `C__`.
test.each([
  ['C:\\Users\\me\\dealer.sock', 'win32', '\\\\.\\pipe\\C__Users_me_dealer.sock'],
  ['\\\\.\\pipe\\mine', 'win32', '\\\\.\\pipe\\mine'],
  ['/home/me/dealer.sock', 'linux', '/home/me/dealer.sock'],
])('the socket path for %s on %s is %s', (address, platform, path) =>
  expect(toDealerSocketPath(address, platform)).toBe(path),
)
