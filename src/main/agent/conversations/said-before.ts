import { marked } from '#shared/agent/marked-text'
import type {
  HomeAgentConversationRecord,
  HomeAgentInteractionAnswer,
  HomeAgentTimelineItem,
} from '#shared/agent/records'
import type { EarlierMessage } from '../turn/turn'
import { type Turn, turnsOf } from './reconcile'
import { NOT_ALLOWED } from './timeline'

type ToolItem = Extract<HomeAgentTimelineItem, { role: 'tool' }>

/** Enough to know a note or a file again. */
const SHOWN_LENGTH = 300

/**
 * What the next turn builds on. A turn that was stopped, or has failed, is told with all that had come of it: its user
 * goes on from there, or asks for the same once more.
 */
export const whatWasSaid = ({ items }: HomeAgentConversationRecord): EarlierMessage[] =>
  turnsOf(items).flatMap(turn => (turn.state === 'unanswered' ? tellUnanswered(turn) : turn.messages))

function tellUnanswered({ items }: Turn): EarlierMessage[] {
  const told = items.flatMap(tellWords).filter(({ content }) => content.trim())
  const tools = items
    .filter(item => item.role === 'tool')
    .filter(({ toolName }) => toolName !== 'ask_user')
    .map(tellTool)
  if (tools.length > 0) {
    told.push({ role: 'note', content: `${INTERRUPTED}\n${marked('tool_data', tools.join('\n'))}` })
  }
  return told
}

/** A question that still stands there may be what the user answers next. */
function tellWords(item: HomeAgentTimelineItem): EarlierMessage[] {
  if (item.role === 'user') return [{ role: 'user', content: item.content }]
  if (item.role === 'assistant' && item.presentation !== 'reasoning') {
    return [{ role: 'assistant', content: item.content.trim() }]
  }
  // With a command it only asked for consent.
  if (item.role !== 'interaction' || item.command !== undefined) return []
  const question = { role: 'assistant', content: item.question } as const
  return item.answer ? [question, tellAnswer(item.answer)] : [question]
}

/** What the user has only chosen, the agent had worded: an address in it isn't one that they have named. */
const tellAnswer = ({ type, value }: HomeAgentInteractionAnswer): EarlierMessage =>
  type === 'custom' ? { role: 'user', content: value } : { role: 'note', content: `The user chose: ${value}` }

const INTERRUPTED =
  'You were interrupted there. These tools had run before, each with the beginning of what it answered. What is done needs no second time.'

function tellTool({ toolName, command = '', status, summary, stdoutPreview = '' }: ToolItem): string {
  const failure = summary === NOT_ALLOWED ? 'not allowed by the user' : 'failed or interrupted'
  const outcome = status === 'success' ? 'done' : failure
  return `${toolName} ${beginningOf(command)}: ${outcome}. ${beginningOf(stdoutPreview)}`
}

function beginningOf(text: string): string {
  const line = text.replace(/\s+/g, ' ')
  return line.length > SHOWN_LENGTH ? `${line.slice(0, SHOWN_LENGTH)}…` : line
}
