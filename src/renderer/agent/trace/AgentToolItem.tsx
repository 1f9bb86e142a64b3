/*
 * Shows one tool call as a sentence with an icon for its status, expandable when there is detail
 * to show. The tool's name selects the icon and the two wordings, and the item supplies the
 * subject and the detail. A failed call also shows its summary in the head, so the reason is
 * visible without expanding.
 */
import { Check, X } from 'lucide-react'
import { useState } from 'react'
import type { HomeAgentToolItemStatus } from '#shared/agent/records'
import { useI18n } from '../../base/i18n'
import { PlainButton } from '../../widgets/Button'
import { Spinner } from '../../widgets/Spinner'
import type { ToolItem } from '../chat/turns'
import { subAgentName } from './sub-agent-name'
import { toolStep } from './tool-steps'
import { detailOf, subjectOf } from './tool-texts'

export function AgentToolItem({ item }: { item: ToolItem }) {
  // An item without a depth counts as 0, the agent itself; from 1 on, the sentence starts with the
  // name of the sub-agent.
  const { status, agentDepth = 0 } = item
  const { t } = useI18n()
  const [isOpen, setOpen] = useState(false)
  const { icon: Icon, doing, done } = toolStep(item.toolName)
  const subject = subjectOf(item)
  // Without detail the button is disabled and has no `aria-expanded`, so it isn't announced as
  // something that opens.
  const detail = detailOf(item)
  return (
    <div className="agent-trace__row" data-status={status}>
      <PlainButton
        className="agent-trace__head"
        disabled={!detail}
        aria-expanded={detail ? isOpen : undefined}
        onClick={() => setOpen(!isOpen)}
      >
        <Icon aria-hidden />
        <span className="agent-trace__sentence">
          {agentDepth > 0 && `${subAgentName(item, t)} · `}
          {t(status === 'success' ? done : doing)} {subject && <span>{subject}</span>}
        </span>
        {status === 'failed' && <span className="agent-trace__failure">{t(item.summary)}</span>}
        <AgentToolStatusIcon status={status} />
      </PlainButton>
      {isOpen && <pre className="agent-trace__detail selectable">{detail}</pre>}
    </div>
  )
}

/**
 * Any status other than running or success gets the cross, not just `failed`.
 */
function AgentToolStatusIcon({ status }: { status: HomeAgentToolItemStatus }) {
  if (status === 'running') return <Spinner size={13} />
  return status === 'success' ? <Check size={13} aria-hidden /> : <X size={13} aria-hidden />
}
