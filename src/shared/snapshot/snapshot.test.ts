/*
 * Tests how an encoder, a decoder and a receiver together bring a page to the newest snapshot. The
 * encoder remembers what it sent last, so each envelope holds only the difference from that and
 * names the revision it builds on. A randomized test sends such envelopes over a simulated
 * connection that loses, delays and repeats them, and expects the page to catch up by its own
 * requests. The other tests pin down the exact envelopes for long lists, the recovery after a
 * missed envelope, and the comparison that decides what counts as equal.
 */
import fc from 'fast-check'
import { describe, expect, test, vi } from 'vitest'
import type { NoteEntry } from '../notes/records'
import { SnapshotEnvelopeDecoder } from './decoder'
import { deepEqual } from './deep-equal'
import { SnapshotEnvelopeEncoder, stampSnapshotRevision } from './envelope'
import { SnapshotEnvelopeReceiver } from './receiver'
import { type CapsuleWindowSnapshot, capsuleWindowSnapshotSchema } from './records'
import { type SnapshotEnvelope, snapshotEnvelopeSchema } from './schema'

const note = (sessionId: string, finalText = ''): NoteEntry => ({
  sessionId,
  finalText,
  createdAt: '2026-01-02T03:04:05.000Z',
  rawText: '',
  hasAudio: false,
  colorTag: 'blue',
  attachments: [],
})
/**
 * `notes` is passed on as the same array, not copied, which the test with the unreadable list
 * depends on.
 */
const snapshot = (
  notes: NoteEntry[],
  members: Partial<CapsuleWindowSnapshot> = {},
): CapsuleWindowSnapshot => ({
  ...capsuleWindowSnapshotSchema.parse({}),
  ...members,
  notes,
})
/**
 * The rest pattern makes a shallow copy, so removing the revision leaves the caller's snapshot as
 * it was.
 */
const content = ({ ...members }: object) => {
  Reflect.deleteProperty(members, '__nuvSnapshotRevision')
  return members
}

/** A text so long that only its changes are sent. */
const LONG = 'long '.repeat(500)

/**
 * With only ten possible ids, successive snapshots often share notes, so edits, moves and removals
 * all occur, not just additions. The long texts differ from each other only at their start or end,
 * and the emoji takes two UTF-16 units.
 */
const anySnapshot = fc
  .record(
    {
      notes: fc.uniqueArray(
        fc.record({
          id: fc.integer({ max: 9, min: 0 }),
          text: fc.constantFrom('a', 'b', LONG, `${LONG}!`, `😀${LONG}`),
        }),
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

/** A portion so small that each envelope brings one new item. */
const ONE_ITEM = 1

/**
 * Connects a page to the encoder of its main process. Each message is checked against the schema and copied
 * on its way.
 */
function connect(portion: number) {
  let encoder = new SnapshotEnvelopeEncoder()
  let latest = snapshot([])
  const cross = (envelope: SnapshotEnvelope) => {
    // Zod drops keys that an object schema doesn't declare, so this comparison also fails when the
    // encoder sends a field that the schema lacks.
    expect(snapshotEnvelopeSchema.parse(envelope)).toEqual(envelope)
    // The page gets its own objects, so it can't appear up to date just because it shares them
    // with the encoder.
    return structuredClone(envelope)
  }
  // Stamps a copy, so a request from the page doesn't touch the object that `send` encodes.
  const build = () => stampSnapshotRevision({ ...latest })
  const openPage = () =>
    new SnapshotEnvelopeReceiver<CapsuleWindowSnapshot>({
      readBaseline: async (held = 0) => cross(encoder.encode(build(), { held, portion })),
      requestNext: async () => cross(encoder.encode(build(), { portion })),
    })
  const connection = {
    page: openPage(),
    change(next: CapsuleWindowSnapshot) {
      latest = stampSnapshotRevision({ ...next })
    },
    send: () => cross(encoder.encode(latest, { portion })),
    // The callbacks of a page look up `encoder` when they are called, so requests that an old page
    // makes after this point reach the new encoder.
    reload() {
      encoder = new SnapshotEnvelopeEncoder()
      connection.page = openPage()
    },
    latest: () => content(latest),
  }
  return connection
}

test('a page ends up with the newest snapshot, even when messages are lost, late or repeated', () =>
  fc.assert(
    fc.asyncProperty(
      fc.array(
        fc.tuple(
          anySnapshot,
          fc.constantFrom('received', 'received', 'missed', 'repeated', 'late', 'asked', 'reloaded'),
        ),
      ),
      fc.constantFrom(ONE_ITEM, 500, 1_000_000),
      async (steps, portion) => {
        const connection = connect(portion)
        const late: (() => Promise<unknown>)[] = []
        const underWay: Promise<unknown>[] = []
        for (const [next, fate] of steps) {
          // Taken anew in each step because `reload` replaces the page. A late message still goes
          // to the page that was open when it was sent.
          const { page } = connection
          connection.change(next)
          if (fate === 'reloaded') connection.reload()
          else if (fate === 'asked') underWay.push(page.read())
          else {
            const message = connection.send()
            // The encoder has already encoded this snapshot, so its next envelope builds on a
            // revision that the page never got.
            if (fate === 'missed') continue
            if (fate === 'late') late.push(() => page.receive(message))
            else underWay.push(page.receive(message))
            if (fate === 'repeated') underWay.push(page.receive(message))
          }
          // Waits only when the number of started calls is a multiple of three, so that several
          // calls overlap in between.
          if (underWay.length % 3 === 0) await underWay.at(-1)
        }
        await Promise.all([...underWay, ...late.map(receive => receive())])
        connection.change(snapshot([note('last')], { parked: true }))
        await connection.page.receive(connection.send())
        // Retries for a while, since the page may still have portions to request. Unlike
        // `toEqual`, the strict comparison also rejects extra keys that are `undefined`.
        await vi.waitFor(() => expect(connection.page.current).toStrictEqual(connection.latest()))
      },
    ),
  ))

describe('long lists', () => {
  const everything = { portion: Number.POSITIVE_INFINITY }
  const notes = Array.from({ length: 5000 }, (_, index) => note(`${index}`))

  test('when one of 5,000 notes is edited, only that note is sent and the page keeps the other objects', () => {
    const encoder = new SnapshotEnvelopeEncoder()
    const decoder = new SnapshotEnvelopeDecoder<CapsuleWindowSnapshot>()
    const held = decoder.decode(structuredClone(encoder.encode(snapshot(notes), everything)))!.notes
    const edited = note('7', 'new')
    // The clone makes every note a new object, so the encoder has to find the one edited note by
    // content, not by identity.
    const envelope = encoder.encode(snapshot(structuredClone(notes).with(7, edited)))
    expect(envelope.datasets).toEqual({ notes: { kind: 'list-change', upsert: [edited], remove: [] } })
    const now = decoder.decode(envelope)!.notes
    // Compares by identity: at every index but 7, the decoder must have kept the object it already
    // held.
    expect(now.filter((item, index) => item !== held[index])).toEqual([edited])
  })

  test('the items of an unchanged list are not even read', () => {
    const read = vi.fn(Reflect.get)
    const unreadable: NoteEntry[] = new Proxy(notes, { get: read as typeof Reflect.get })
    const encoder = new SnapshotEnvelopeEncoder()
    encoder.encode(snapshot(unreadable), everything)
    // From here on, reading any item or even the length throws, so the encoder can only recognize
    // the list as the same array.
    read.mockImplementation(() => {
      throw new Error('read')
    })
    expect(encoder.encode(snapshot(unreadable, { parked: true })).datasets).toEqual({})
  })

  test.each([
    ['moved', [note('b'), note('a')], { upsert: [], remove: [], order: ['b'] }],
    ['emptied', [], { upsert: [], remove: ['a', 'b'] }],
    [
      'added to at its head',
      [note('c'), note('a'), note('b')],
      { upsert: [note('c')], remove: [], order: ['c'] },
    ],
    ['equal', [note('a'), note('b')], undefined],
  ])('send only the difference after a list was %s', (_, next, change) => {
    const encoder = new SnapshotEnvelopeEncoder()
    encoder.encode(snapshot([note('a'), note('b')]))
    const { notes: sent } = encoder.encode(snapshot(next)).datasets
    // From a, b to b, a, `order` names just b, because a follows in the order that the page has. A
    // new c would land at the end, so it is named to come first. For an equal list the expected
    // value is `undefined`: the list is left out.
    expect(sent).toEqual(change && { kind: 'list-change', ...change })
  })
})

test('encoding a repeated or older snapshot gives an envelope without changes', () => {
  const encoder = new SnapshotEnvelopeEncoder()
  // Has to be stamped before `newer` is encoded, or it wouldn't be the older of the two.
  const older = stampSnapshotRevision(snapshot([]))
  const newer = snapshot([note('a')])
  const { revision } = encoder.encode(newer)
  const repetition = { revision, baseRevision: revision, datasets: {} }
  expect(encoder.encode(newer)).toMatchObject(repetition)
  expect(encoder.encode(older)).toMatchObject(repetition)
})

describe('a page that missed an envelope', () => {
  function missedOne(readBaseline: () => Promise<CapsuleWindowSnapshot>) {
    const encoder = new SnapshotEnvelopeEncoder()
    const receiver = new SnapshotEnvelopeReceiver<CapsuleWindowSnapshot>({
      readBaseline,
      requestNext: readBaseline,
    })
    receiver.accept(encoder.encode(snapshot([])))
    // This envelope is thrown away, so the one returned below builds on a revision that the
    // receiver doesn't have.
    encoder.encode(snapshot([note('missed')]))
    const latest = snapshot([note('latest')])
    return { receiver, latest, envelope: encoder.encode(latest) }
  }

  test('asks once for a whole snapshot, however many messages wait for it', async () => {
    // `latest` is declared on the next line. That works because the function body runs only once
    // the receiver asks.
    const readBaseline = vi.fn(async () => latest)
    const { receiver, latest, envelope } = missedOne(readBaseline)
    const received = await Promise.all([receiver.receive(envelope), receiver.receive(envelope)])
    expect(received.map(value => value.notes)).toEqual([latest.notes, latest.notes])
    expect(readBaseline).toHaveBeenCalledOnce()
  })

  test('keeps its snapshot when that request fails, and asks again with the next message', async () => {
    const readBaseline = vi
      .fn<() => Promise<CapsuleWindowSnapshot>>()
      .mockRejectedValueOnce(new Error('gone'))
    const { receiver, latest, envelope } = missedOne(readBaseline)
    await expect(receiver.receive(envelope)).rejects.toThrow('gone')
    // The failed request must leave the snapshot of the first envelope, with no notes, in place.
    expect(receiver.current?.notes).toEqual([])
    readBaseline.mockResolvedValue(latest)
    expect((await receiver.receive(envelope)).notes).toEqual(latest.notes)
  })
})

// A missing key equals one that is `undefined`, even if the two objects have different keys, but
// `null` is a value of its own. NaN differs from itself, as with `===`.
test.each([
  [{ a: 1 }, { a: 1, b: undefined }, true],
  [{ a: 1 }, { a: 1, b: null }, false],
  [{ a: undefined }, { b: undefined }, true],
  [[1, { a: [] }], [1, { a: [] }], true],
  [[1, 2], [2, 1], false],
  [[], {}, false],
  [Number.NaN, Number.NaN, false],
])('%j and %j compare as %j', (first, second, equal) => expect(deepEqual(first, second)).toBe(equal))
