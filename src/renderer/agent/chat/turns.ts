import type { HomeAgentBreakOff, HomeAgentTimelineItem } from '#shared/agent/records'

type UserItem = Extract<HomeAgentTimelineItem, { role: 'user' }>
export type AssistantItem = Extract<HomeAgentTimelineItem, { role: 'assistant' }>
export type ToolItem = Extract<HomeAgentTimelineItem, { role: 'tool' }>
export type InteractionItem = Extract<HomeAgentTimelineItem, { role: 'interaction' }>
/** A step of the agent before its answer: a tool call, a thought or an intermediate text. */
export type TraceItem = ToolItem | AssistantItem

/** A message of the user, with the agent's steps and its answer. */
export interface AgentTurn {
  id: string
  /** The user's message. Undefined when the record begins in the middle of a turn. */
  user?: UserItem
  traceItems: TraceItem[]
  /** The agent's answer while it is still arriving. */
  streamingFinal?: AssistantItem
  final?: AssistantItem
  /** Why the turn ended early. Undefined if it is complete, has failed, or was stopped by the user. */
  brokenOffBy?: HomeAgentBreakOff
}

export function groupAgentTurns(items: readonly HomeAgentTimelineItem[]): AgentTurn[] {
  const turns: AgentTurn[] = []
  for (const item of items) {
    if (item.role === 'user') {
      turns.push({ id: item.id, user: item, traceItems: [] })
      continue
    }
    if (turns.length === 0) turns.push({ id: `pre-${item.id}`, traceItems: [] })
    const turn = turns.at(-1)!
    if (item.role === 'tool') turn.traceItems.push(item)
    else if (item.role === 'assistant') addText(turn, item)
  }
  return turns
}

function addText(turn: AgentTurn, item: AssistantItem): void {
  turn.brokenOffBy = item.brokenOffBy
  if (!item.streaming && !item.content.trim()) return
  if (item.presentation) turn.traceItems.push(item)
  else if (item.streaming) turn.streamingFinal = item
  else {
    turn.final = item
    turn.streamingFinal = undefined
  }
}

/** True when a turn has the same items as before. Unchanged items of a record stay the same objects. */
export function isUnchanged(turn: AgentTurn, before: AgentTurn): boolean {
  return (
    turn.user === before.user &&
    turn.final === before.final &&
    turn.streamingFinal === before.streamingFinal &&
    turn.traceItems.length === before.traceItems.length &&
    turn.traceItems.every((item, index) => item === before.traceItems[index])
  )
}

/**
 * The part of the answer that had arrived when its turn was stopped or failed. It is then the last step of
 * the turn, which has no final answer.
 */
export function brokenOffAnswer({ final, traceItems }: AgentTurn): AssistantItem | undefined {
  const last = traceItems.at(-1)
  return !final && last?.role === 'assistant' && last.presentation === 'intermediate' ? last : undefined
}
