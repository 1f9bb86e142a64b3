/*
 * Shows a piece of the agent's reasoning as a row that expands. Closed, the text serves as a
 * preview in the head; open, it moves to a block below, so it is never shown twice.
 */
import { Brain } from 'lucide-react'
import { useState } from 'react'
import { useI18n } from '../../base/i18n'
import { PlainButton } from '../../widgets/Button'

export function AgentReasoningItem({ text }: { text: string }) {
  const { t } = useI18n()
  const [isOpen, setOpen] = useState(false)
  // Comes after the hooks, which React needs in the same order on every render, even if the text
  // is empty at first and arrives later.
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
