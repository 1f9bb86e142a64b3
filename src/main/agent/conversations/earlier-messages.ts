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

/** Tool inputs and results are shortened to this length, which is enough to recognise a note or a file. */
const SHOWN_LENGTH = 300

/**
 * Returns the earlier messages for the next turn. A turn that was stopped or failed comes with everything it
 * did, since the user may want to go on from there or ask for the same again.
 */
export const earlierMessages = ({ items }: HomeAgentConversationRecord): EarlierMessage[] =>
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

/**
 * Returns what the user or the agent has said in an item, as messages for the next turn. The agent's
 * questions are included, also open ones: the next message of the user may be the answer.
 */
function tellWords(item: HomeAgentTimelineItem): EarlierMessage[] {
  if (item.role === 'user') return [{ role: 'user', content: item.content }]
  if (item.role === 'assistant' && item.presentation !== 'reasoning') {
    return [{ role: 'assistant', content: item.content.trim() }]
  }
  // Leave out questions with a command, which only asked the user for consent.
  if (item.role !== 'interaction' || item.command !== undefined) return []
  const question = { role: 'assistant', content: item.question } as const
  return item.answer ? [question, tellAnswer(item.answer)] : [question]
}

/**
 * The text of an option was written by the agent, so it isn't passed on as a message of the user: an address
 * in it must not count as named by them.
 */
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
