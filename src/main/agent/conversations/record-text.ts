import type { HomeAgentConversationRecord, HomeAgentTimelineItem } from '#shared/agent/records'

const PIECE_ITEMS = 20
const HEAD = '{\n  "items": ['
const TAIL = '\n  ]\n}'

interface Piece {
  start: number
  items: readonly HomeAgentTimelineItem[]
  bytes: Buffer
}

/**
 * Cache of conversation records as JSON, in pieces, by the first item in each piece. A running turn changes
 * only the last piece of its record.
 */
const pieces = new WeakMap<HomeAgentTimelineItem, Piece>()

/** Returns a conversation as JSON in pieces: converting a long one at once would block the main thread. */
export function* recordText({ items, ...fields }: HomeAgentConversationRecord): Generator<string | Buffer> {
  yield JSON.stringify({ ...fields, items: [] }, null, 2).slice(0, -']\n}'.length)
  for (let start = 0; start < items.length; start += PIECE_ITEMS) {
    yield pieceText(items.slice(start, start + PIECE_ITEMS), start)
  }
  yield TAIL
}

function pieceText(items: readonly HomeAgentTimelineItem[], start: number): Buffer {
  const known = pieces.get(items[0]!)
  const isSame = known?.items.length === items.length && items.every((item, at) => item === known.items[at])
  if (isSame && known.start === start) return known.bytes
  const text = JSON.stringify({ items }, null, 2).slice(HEAD.length, -TAIL.length)
  const bytes = Buffer.from(start > 0 ? `,${text}` : text)
  pieces.set(items[0]!, { start, items, bytes })
  return bytes
}
