import { ArrowRight, ArrowUp } from 'lucide-react'
import { type FormEvent, type ReactNode, useState } from 'react'
import type { HomeAgentInteractionAnswer } from '#shared/agent/records'
import { useI18n } from '../../base/i18n'
import { PlainButton } from '../../widgets/Button'
import { IconButton } from '../../widgets/IconButton'
import { subAgentName } from '../trace/sub-agent-name'
import type { InteractionItem } from './turns'
import { useDeliberateEnter } from './useDeliberateEnter'
import './AgentInteractionCard.css'

const INTERACTION_OPTION_KEYS = 'ABCDEFGHI'

interface AgentInteractionCardProps {
  item: InteractionItem
  /** Both settle also when it has failed. */
  onAnswer: (interactionId: string, answer: HomeAgentInteractionAnswer) => Promise<void>
  onDismiss: (interactionId: string) => Promise<void>
}

/** A question of the agent. It goes when the conversation's record says that it has its answer. */
export function AgentInteractionCard({ item, onAnswer, onDismiss }: AgentInteractionCardProps) {
  const { interactionId, question, options = [], allowCustomInput, agentDepth = 0 } = item
  const { t } = useI18n()
  const [isSubmitting, setSubmitting] = useState(false)
  const submit = async (submission: Promise<void>) => {
    setSubmitting(true)
    await submission
    setSubmitting(false)
  }
  const answer = (given: HomeAgentInteractionAnswer) => void submit(onAnswer(interactionId, given))
  const asking =
    agentDepth > 0 ? `${subAgentName(item, t)} ${t('需要你的回答。')}` : t('Nuvra Agent 需要你的回答。')

  return (
    <section className="agent-question" aria-live="polite">
      <h2>{question}</h2>
      <p>{item.description || asking}</p>
      {/* biome-ignore lint/a11y/useSemanticElements: a field set has a frame and a legend */}
      <div role="group" aria-label={t('需要你回答')} className="agent-question__options">
        {options.map(({ id, label, description, value }, index) => (
          <OptionButton
            key={id}
            index={index}
            isDefault={index === 0}
            isDisabled={isSubmitting}
            onClick={() => answer({ type: 'option', optionId: id, value })}
          >
            <strong>{label}</strong>
            {description && <small>{description}</small>}
          </OptionButton>
        ))}
        {allowCustomInput && (
          <CustomAnswer
            isFocused={options.length === 0}
            isDisabled={isSubmitting}
            onSubmit={value => answer({ type: 'custom', value })}
          />
        )}
        <OptionButton
          index={options.length}
          isDisabled={isSubmitting}
          onClick={() => void submit(onDismiss(interactionId))}
        >
          {t('取消')}
        </OptionButton>
      </div>
    </section>
  )
}

interface OptionButtonProps {
  index: number
  isDefault?: boolean
  isDisabled: boolean
  onClick: () => void
  children: ReactNode
}

function OptionButton({ index, isDefault = false, isDisabled, onClick, children }: OptionButtonProps) {
  const key = INTERACTION_OPTION_KEYS[index] ?? String(index + 1)
  return (
    <PlainButton
      className="agent-question__option"
      data-default={isDefault}
      aria-keyshortcuts={key}
      disabled={isDisabled}
      onClick={onClick}
    >
      <kbd>{key}.</kbd>
      <span>{children}</span>
      {isDefault && <ArrowRight aria-hidden />}
    </PlainButton>
  )
}

interface CustomAnswerProps {
  isFocused: boolean
  isDisabled: boolean
  onSubmit: (text: string) => void
}

function CustomAnswer({ isFocused, isDisabled, onSubmit }: CustomAnswerProps) {
  const { t } = useI18n()
  const [written, setWritten] = useState('')
  const text = written.trim()
  const deliberateEnter = useDeliberateEnter()
  const submit = (event: FormEvent) => {
    event.preventDefault()
    if (text) onSubmit(text)
  }
  return (
    <form className="agent-question__custom" onSubmit={submit}>
      <input
        // biome-ignore lint/a11y/noAutofocus: it is all that there is to do
        autoFocus={isFocused}
        value={written}
        placeholder={t('输入你的回答')}
        aria-label={t('输入你的回答')}
        onChange={event => setWritten(event.target.value)}
        {...(isFocused && deliberateEnter)}
      />
      <IconButton type="submit" label={t('提交回答')} disabled={!text || isDisabled}>
        <ArrowUp />
      </IconButton>
    </form>
  )
}
