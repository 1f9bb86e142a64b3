import { ChevronRight } from 'lucide-react'
import { useState } from 'react'
import { useI18n } from '../../base/i18n'
import { PlainButton } from '../../widgets/Button'
import { AgentMarkdown } from '../answer/AgentMarkdown'
import type { AssistantItem, TraceItem } from '../chat/turns'
import { AgentReasoningItem } from './AgentReasoningItem'
import { AgentToolItem } from './AgentToolItem'
import './AgentTraceTimeline.css'

interface TraceProps {
  items: readonly TraceItem[]
  /** Also of what still arrives. */
  textOf: (item: AssistantItem) => string
}

/** What a running turn does, with the agent's latest words about it marked. */
export function AgentLiveTrace(props: TraceProps) {
  return props.items.length > 0 && <AgentTraceTimeline {...props} highlightCurrent />
}

/** What a turn did, folded up. */
export function AgentProcessSummary({ items, textOf }: TraceProps) {
  const { t } = useI18n()
  const [isOpen, setOpen] = useState(false)
  if (items.length === 0) return null
  const tools = items.filter(({ role }) => role === 'tool').length
  return (
    <div className="agent-process">
      <PlainButton className="agent-process__head" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
        {t('{{tools}} 个工具 · {{steps}} 步', { tools, steps: items.length - tools })}
        <ChevronRight size={13} aria-hidden />
      </PlainButton>
      {isOpen && <AgentTraceTimeline items={items} textOf={textOf} />}
    </div>
  )
}

function AgentTraceTimeline({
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
