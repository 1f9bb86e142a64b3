import type {
  HomeAgentConversation,
  HomeAgentConversationRecord,
  HomeAgentTimelineItem,
} from '#shared/agent/records'
import type { FinishedMessage } from '../turn/turn'

type SpokenMessage = FinishedMessage & { seq: number }
type Answer = Extract<HomeAgentTimelineItem, { role: 'assistant' }>

/** A turn: a message of the user and everything up to the next one. */
export interface Turn {
  items: HomeAgentTimelineItem[]
  /** The user's message and the answers. Once there is an answer, the back end stores them, too. */
  messages: FinishedMessage[]
  state: 'sent' | 'to-be-sent' | 'unanswered'
}

/** Prefix of the ids of messages from the back end. The number that it has given the message follows. */
const SERVER_ID = 'srv-'

/**
 * Returns the record of a conversation that is being opened. The local record with its tool calls and
 * reasoning is kept if the back end has the same messages and no turn was interrupted. Otherwise the sent
 * turns are replaced by the back end's messages; unsent and unanswered turns stay.
 */
export function reconcileRecord(
  stored: HomeAgentConversationRecord | null,
  conversation: HomeAgentConversation,
  now: string,
): HomeAgentConversationRecord {
  const { id, title, messages } = conversation
  const spoken = spokenMessages(conversation)
  const lastServerSeq = messages.at(-1)?.seq ?? 0
  const record = stored && markArrived(closeRun(stored, now), spoken)
  const turns = turnsOf(record?.items ?? [])
  const sent = turns.filter(({ state }) => state === 'sent').flatMap(turn => turn.messages)
  const agrees = record?.lastServerSeq === lastServerSeq && areEqual(sent, spoken)
  if (record && agrees && !stored.activeRun) return record.title === title ? record : { ...record, title }

  const serverItems: HomeAgentTimelineItem[] = spoken.map(({ seq, role, content }) => ({
    id: SERVER_ID + seq,
    role,
    content,
    createdAt: '',
  }))
  // Unanswered turns keep their position: at the end, the agent would take them for the user's latest
  // message.
  const lastSent = turns.findLastIndex(({ state }) => state === 'sent')
  const known = turns
    .slice(0, lastSent + 1)
    .flatMap(turn => (turn.state === 'sent' ? serverItems.splice(0, turn.messages.length) : turn.items))
  const unsent = turns.slice(lastSent + 1).flatMap(turn => turn.items)
  return {
    conversationId: id,
    title,
    items: [...known, ...serverItems, ...unsent],
    lastServerSeq,
    activeRun: false,
    updatedAt: now,
  }
}

const spokenMessages = ({ messages }: HomeAgentConversation): SpokenMessage[] =>
  messages.flatMap(({ seq, role, content }) => (role === 'tool' ? [] : [{ seq, role, content }]))

/** Returns the answered turns that the back end doesn't have yet, oldest first. */
export function turnsToSend({ items }: HomeAgentConversationRecord): Turn[] {
  return turnsOf(items).filter(({ state }) => state === 'to-be-sent')
}

export function markSent(
  record: HomeAgentConversationRecord,
  turn: Turn,
  lastServerSeq: number,
): HomeAgentConversationRecord {
  const items = record.items.map(item => {
    if (item.role !== 'assistant' || !turn.items.some(({ id }) => id === item.id)) return item
    const { unsent, ...answer } = item
    return answer
  })
  return { ...record, items, lastServerSeq }
}

/**
 * Marks unsent turns that are among the newer messages of the back end as sent. It may have stored a turn
 * although its response got lost.
 */
function markArrived(
  record: HomeAgentConversationRecord,
  messages: SpokenMessage[],
): HomeAgentConversationRecord {
  let current = record
  for (const turn of turnsToSend(record)) {
    const newer = messages.filter(({ seq }) => seq > current.lastServerSeq)
    const { length } = turn.messages
    const start = newer.findIndex((_, index) => areEqual(newer.slice(index, index + length), turn.messages))
    const last = start < 0 ? undefined : newer[start + length - 1]
    if (last) current = markSent(current, turn, last.seq)
  }
  return current
}

/** Marks everything as ended in a turn that was running when the application ended. */
export function closeRun(record: HomeAgentConversationRecord, now: string): HomeAgentConversationRecord {
  if (!record.activeRun) return record
  return { ...record, activeRun: false, items: record.items.map(item => closeItem(item, now)) }
}

function closeItem(item: HomeAgentTimelineItem, now: string): HomeAgentTimelineItem {
  if (item.role === 'assistant' && item.streaming) {
    const { streaming, ...text } = item
    return { ...text, presentation: text.presentation ?? 'intermediate' }
  }
  if (item.role === 'tool' && item.status === 'running') {
    return { ...item, status: 'failed', summary: '执行失败' }
  }
  if (item.role === 'interaction' && item.status === 'pending') {
    return { ...item, status: 'cancelled', updatedAt: now }
  }
  return item
}

export function turnsOf(items: readonly HomeAgentTimelineItem[]): Turn[] {
  const groups: HomeAgentTimelineItem[][] = []
  for (const item of items) {
    const group = groups.at(-1)
    if (group && item.role !== 'user') group.push(item)
    else groups.push([item])
  }
  return groups.map(toTurn)
}

function toTurn(items: HomeAgentTimelineItem[]): Turn {
  const answers = items.filter(isAnswer)
  const messages = items
    .filter(item => item.role === 'user' || isAnswer(item))
    .map(({ role, content }) => ({ role, content }))
  if (answers.some(({ unsent }) => unsent)) return { items, messages, state: 'to-be-sent' }
  const isSent =
    answers.some(({ content }) => content.trim()) || items.some(({ id }) => id.startsWith(SERVER_ID))
  return { items, messages, state: isSent ? 'sent' : 'unanswered' }
}

const isAnswer = (item: HomeAgentTimelineItem): item is Answer =>
  item.role === 'assistant' && !item.presentation && !item.streaming

const areEqual = (some: readonly FinishedMessage[], others: readonly FinishedMessage[]) =>
  some.length === others.length &&
  some.every(({ role, content }, index) => role === others[index]?.role && content === others[index].content)
