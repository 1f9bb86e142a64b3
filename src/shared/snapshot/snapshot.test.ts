import fc from 'fast-check'
import { describe, expect, test, vi } from 'vitest'
import type { NoteEntry } from '../records/notes'
import { type CapsuleWindowSnapshot, capsuleWindowSnapshotSchema } from '../records/snapshot'
import { SnapshotEnvelopeDecoder, SnapshotEnvelopeReceiver } from './decoder'
import { deepEqual } from './deep-equal'
import { SnapshotEnvelopeEncoder, stampSnapshotRevision } from './envelope'
import { snapshotEnvelopeSchema } from './schema'

const note = (sessionId: string, finalText = ''): NoteEntry => ({
  sessionId,
  finalText,
  createdAt: '2026-01-02T03:04:05.000Z',
  rawText: '',
  hasAudio: false,
  colorTag: 'blue',
  attachments: [],
})
const snapshot = (
  notes: NoteEntry[],
  members: Partial<CapsuleWindowSnapshot> = {},
): CapsuleWindowSnapshot => ({
  ...capsuleWindowSnapshotSchema.parse({}),
  ...members,
  notes,
})
const content = ({ ...members }: object) => {
  Reflect.deleteProperty(members, '__nuvSnapshotRevision')
  return members
}

const anySnapshot = fc
  .record(
    {
      notes: fc.uniqueArray(
        fc.record({ id: fc.integer({ max: 9, min: 0 }), text: fc.constantFrom('a', 'b') }),
        {
          selector: item => item.id,
        },
      ),
      themePreference: fc.constantFrom('light' as const, 'dark' as const),
      parked: fc.boolean(),
    },
    { requiredKeys: ['notes'] },
  )
  .map(({ notes, ...members }) =>
    snapshot(
      notes.map(item => note(`${item.id}`, item.text)),
      members,
    ),
  )

test('a page holds the newest snapshot, whatever changed, was missed or came late', () =>
  fc.assert(
    fc.asyncProperty(
      fc.array(fc.tuple(anySnapshot, fc.constantFrom('received', 'missed', 'repeated'))),
      async steps => {
        const encoder = new SnapshotEnvelopeEncoder()
        let latest = snapshot([])
        const receiver = new SnapshotEnvelopeReceiver<CapsuleWindowSnapshot>(async () => {
          encoder.encode(latest)
          return structuredClone(latest)
        })
        for (const [generated, fate] of steps) {
          const next = { ...generated }
          latest = next
          const envelope = structuredClone(encoder.encode(next))
          expect(snapshotEnvelopeSchema.parse(envelope)).toEqual(envelope)
          if (fate === 'missed') continue
          await receiver.receive(envelope)
          if (fate === 'repeated') receiver.accept(envelope)
          expect(receiver.current).toStrictEqual(content(next))
        }
      },
    ),
  ))

describe('long lists', () => {
  const notes = Array.from({ length: 5000 }, (_, index) => note(`${index}`))

  test('of 5,000 notes with one edited only that one travels, and the page keeps the others', () => {
    const encoder = new SnapshotEnvelopeEncoder()
    const decoder = new SnapshotEnvelopeDecoder<CapsuleWindowSnapshot>()
    const held = decoder.decode(structuredClone(encoder.encode(snapshot(notes))))!.notes
    const edited = note('7', 'new')
    const envelope = encoder.encode(snapshot(structuredClone(notes).with(7, edited)))
    expect(envelope.datasets).toEqual({ notes: { kind: 'list-change', upsert: [edited], remove: [] } })
    const now = decoder.decode(envelope)!.notes
    expect(now.filter((item, index) => item !== held[index])).toEqual([edited])
  })

  test('an unchanged list is not even read', () => {
    const unreadable = new Proxy(notes, {
      get: () => {
        throw new Error('read')
      },
    })
    const encoder = new SnapshotEnvelopeEncoder()
    encoder.encode(snapshot(unreadable))
    expect(encoder.encode(snapshot(unreadable, { parked: true })).datasets).toEqual({})
  })

  test.each([
    ['moved', [note('b'), note('a')], { upsert: [], remove: [], order: ['b', 'a'] }],
    ['emptied', [], { upsert: [], remove: ['a', 'b'], order: [] }],
    ['equal', [note('a'), note('b')], undefined],
  ])('a list that was %s', (_, next, change) => {
    const encoder = new SnapshotEnvelopeEncoder()
    encoder.encode(snapshot([note('a'), note('b')]))
    const { notes: sent } = encoder.encode(snapshot(next)).datasets
    expect(sent).toEqual(change && { kind: 'list-change', ...change })
  })
})

test('a repeated or older snapshot gives the last envelope again', () => {
  const encoder = new SnapshotEnvelopeEncoder()
  const older = stampSnapshotRevision(snapshot([]))
  const newer = snapshot([note('a')])
  const envelope = encoder.encode(newer)
  expect(encoder.encode(newer)).toBe(envelope)
  expect(encoder.encode(older)).toBe(envelope)
})

describe('a page that missed an envelope', () => {
  function missedOne(readBaseline: () => Promise<CapsuleWindowSnapshot>) {
    const encoder = new SnapshotEnvelopeEncoder()
    const receiver = new SnapshotEnvelopeReceiver<CapsuleWindowSnapshot>(readBaseline)
    receiver.accept(encoder.encode(snapshot([])))
    encoder.encode(snapshot([note('missed')]))
    const latest = snapshot([note('latest')])
    return { receiver, latest, envelope: encoder.encode(latest) }
  }

  test('asks once for a whole snapshot, however many messages wait for it', async () => {
    const readBaseline = vi.fn(async () => latest)
    const { receiver, latest, envelope } = missedOne(readBaseline)
    const received = await Promise.all([receiver.receive(envelope), receiver.receive(envelope)])
    expect(received.map(value => value.notes)).toEqual([latest.notes, latest.notes])
    expect(readBaseline).toHaveBeenCalledOnce()
  })

  test('keeps what it has when that fails, and asks again the next time', async () => {
    const readBaseline = vi
      .fn<() => Promise<CapsuleWindowSnapshot>>()
      .mockRejectedValueOnce(new Error('gone'))
    const { receiver, latest, envelope } = missedOne(readBaseline)
    await expect(receiver.receive(envelope)).rejects.toThrow('gone')
    expect(receiver.current?.notes).toEqual([])
    readBaseline.mockResolvedValue(latest)
    expect((await receiver.receive(envelope)).notes).toEqual(latest.notes)
  })
})

test.each([
  [{ a: 1 }, { a: 1, b: undefined }, true],
  [{ a: 1 }, { a: 1, b: null }, false],
  [{ a: undefined }, { b: undefined }, true],
  [[1, { a: [] }], [1, { a: [] }], true],
  [[1, 2], [2, 1], false],
  [[], {}, false],
  [Number.NaN, Number.NaN, false],
])('%j and %j compare as %j', (first, second, equal) => expect(deepEqual(first, second)).toBe(equal))
