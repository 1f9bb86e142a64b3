import type { HomeAgentConversationRecord } from '#shared/agent/records'

const PIECE_ITEMS = 20
const HEAD = '{\n  "items": ['
const TAIL = '\n  ]\n}'

/** As JSON, in pieces: made as one, the text of a long conversation would hold up everything else. */
export function* recordText({ items, ...fields }: HomeAgentConversationRecord): Generator<string> {
  yield JSON.stringify({ ...fields, items: [] }, null, 2).slice(0, -']\n}'.length)
  for (let start = 0; start < items.length; start += PIECE_ITEMS) {
    const piece = JSON.stringify({ items: items.slice(start, start + PIECE_ITEMS) }, null, 2)
    yield (start > 0 ? ',' : '') + piece.slice(HEAD.length, -TAIL.length)
  }
  yield TAIL
}
