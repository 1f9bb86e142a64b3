/*
 * Condenses the items of a turn into a button with two counts, and shows the timeline below it
 * while open. It starts closed, and closing unmounts the timeline, so any state inside it is lost.
 * Without items nothing is rendered.
 */
import { ChevronRight } from 'lucide-react'
import { useState } from 'react'
import { useI18n } from '../../base/i18n'
import { PlainButton } from '../../widgets/Button'
import { AgentTraceTimeline, type TraceProps } from './AgentTraceTimeline'
import './AgentProcessSummary.css'

/** The number of steps in a finished turn. A click expands the list of steps. */
export function AgentProcessSummary({ items, textOf }: TraceProps) {
  const { t } = useI18n()
  const [isOpen, setOpen] = useState(false)
  if (items.length === 0) return null
  // Tools and steps don't overlap: 7 items, 3 of them tools, read as 3 tools and 4 steps.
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
