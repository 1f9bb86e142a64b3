/*
 * Draws the steps of a turn as an ordered list, giving each item one of three forms: a tool call,
 * a remark or a foldable thought. The live variant adds the highlight of the current remark and
 * draws no list while there are no steps. Texts come from `textOf` at each drawing and are trimmed
 * here, so a text of only spaces counts as empty in the rows.
 */
import { Brain } from 'lucide-react'
import { useState } from 'react'
import { useI18n } from '../../base/i18n'
import { PlainButton } from '../../widgets/Button'
import { AgentMarkdown } from '../answer/AgentMarkdown'
import type { AssistantItem, TraceItem } from '../chat/turns'
import { AgentToolItem } from './AgentToolItem'
import './AgentTraceTimeline.css'

export interface TraceProps {
  items: readonly TraceItem[]
  /** Returns the text of a step of the agent, as far as it has arrived. */
  textOf: (item: AssistantItem) => string
}

/** The steps of a running turn, with the agent's latest remark highlighted. */
export function AgentLiveTrace(props: TraceProps) {
  // With no items this returns `false`, which React draws as nothing.
  return props.items.length > 0 && <AgentTraceTimeline {...props} highlightCurrent />
}

export function AgentTraceTimeline({
  items,
  textOf,
  highlightCurrent = false,
}: TraceProps & { highlightCurrent?: boolean }) {
  // Without a highlight this is `false`, and without a remark `undefined`; neither equals an item,
  // so no row is marked. For a remark followed by two tool calls, the remark stays the current
  // step.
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
  // Returns the empty string itself while no text has arrived; React draws nothing for it.
  return text && <AgentMarkdown text={text} />
}

function AgentReasoningItem({ text }: { text: string }) {
  const { t } = useI18n()
  // Both hooks run before the return for an empty text, so their order stays the same when the
  // text arrives in a later render.
  const [isOpen, setOpen] = useState(false)
  if (!text) return null
  return (
    <div className="agent-trace__row">
      <PlainButton className="agent-trace__head" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
        <Brain aria-hidden />
        <span className="agent-trace__label">{t('思考')}</span>
        {!isOpen && <span className="agent-trace__preview">{text}</span>}
      </PlainButton>
      {isOpen && <pre className="agent-trace__detail agent-trace__thoughts selectable">{text}</pre>}
    </div>
  )
}
