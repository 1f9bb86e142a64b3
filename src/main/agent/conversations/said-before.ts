import { marked } from '#shared/agent/marked-text'
import type { HomeAgentConversationRecord, HomeAgentTimelineItem } from '#shared/agent/records'
import type { EarlierMessage } from '../turn/turn'
import { type Turn, turnsOf } from './reconcile'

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
  const told: EarlierMessage[] = []
  const begun: string[] = []
  for (const item of items) {
    if (item.role === 'user') told.push({ role: 'user', content: item.content })
    if (item.role === 'assistant' && item.presentation !== 'reasoning') begun.push(item.content.trim())
  }
  const answer = begun.filter(Boolean).join('\n\n')
  if (answer) told.push({ role: 'assistant', content: answer })
  const tools = items.filter(item => item.role === 'tool').map(tellTool)
  if (tools.length > 0) {
    told.push({ role: 'note', content: `${INTERRUPTED}\n${marked('tool_data', tools.join('\n'))}` })
  }
  return told
}

const INTERRUPTED =
  'You were interrupted there. These tools had run before, each with the beginning of what it answered. What is done needs no second time.'

function tellTool({ toolName, command = '', status, stdoutPreview = '' }: ToolItem): string {
  const outcome = status === 'success' ? 'done' : 'failed or interrupted'
  return `${toolName} ${beginningOf(command)}: ${outcome}. ${beginningOf(stdoutPreview)}`
}

function beginningOf(text: string): string {
  const line = text.replace(/\s+/g, ' ')
  return line.length > SHOWN_LENGTH ? `${line.slice(0, SHOWN_LENGTH)}…` : line
}
