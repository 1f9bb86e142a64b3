import { AgentMarkdown } from '../answer/AgentMarkdown'
import type { AssistantItem, TraceItem } from '../chat/turns'
import { AgentReasoningItem } from './AgentReasoningItem'
import { AgentToolItem } from './AgentToolItem'
import './AgentTraceTimeline.css'

export interface TraceProps {
  items: readonly TraceItem[]
  /** Returns the text of an item, as far as it has arrived. */
  textOf: (item: AssistantItem) => string
}

/** The steps of a running turn, with the agent's latest remark highlighted. */
export function AgentLiveTrace(props: TraceProps) {
  return props.items.length > 0 && <AgentTraceTimeline {...props} highlightCurrent />
}

export function AgentTraceTimeline({
  items,
  textOf,
  highlightCurrent = false,
}: TraceProps & { highlightCurrent?: boolean }) {
  const current = highlightCurrent && items.findLast(isNarration)
  return (
    <ol className="agent-trace">
      {items.map(item => (
        <li key={item.id} aria-current={item === current ? 'step' : undefined}>
          {item.role === 'tool' ? (
            <AgentToolItem item={item} />
          ) : isNarration(item) ? (
            <Narration text={textOf(item).trim()} />
          ) : (
            <AgentReasoningItem text={textOf(item).trim()} />
          )}
        </li>
      ))}
    </ol>
  )
}

const isNarration = (item: TraceItem) => item.role === 'assistant' && item.presentation === 'intermediate'

function Narration({ text }: { text: string }) {
  return text && <AgentMarkdown text={text} />
}
