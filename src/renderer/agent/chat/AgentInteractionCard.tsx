import { ArrowRight, ArrowUp } from 'lucide-react'
import { type FormEvent, type ReactNode, useEffect, useId, useRef, useState } from 'react'
import type { HomeAgentInteractionAnswer } from '#shared/agent/records'
import { useI18n } from '../../base/i18n'
import { PlainButton } from '../../widgets/Button'
import { IconButton } from '../../widgets/IconButton'
import { subAgentName } from '../trace/sub-agent-name'
import type { InteractionItem } from './turns'
import { useAnswerKeys } from './useAnswerKeys'
import './AgentInteractionCard.css'

/** Keys that answer a question: one for each of its options, at most 9, and the next one to cancel. */
const ANSWER_KEYS = 'ABCDEFGHIJ'
/**
 * The buttons of a new question are disabled for this time. Nobody can have read it by then: a click was meant
 * for something else, such as the previous question.
 */
const BUTTONS_DISABLED_MS = 700

interface AgentInteractionCardProps {
  item: InteractionItem
  /** The promises of `onAnswer` and `onDismiss` resolve even when the answer couldn't be sent. */
  onAnswer: (interactionId: string, answer: HomeAgentInteractionAnswer) => Promise<void>
  onDismiss: (interactionId: string) => Promise<void>
}

/** A question of the agent with its answers, shown while it is pending in the conversation's record. */
export function AgentInteractionCard({ item, onAnswer, onDismiss }: AgentInteractionCardProps) {
  const { interactionId, question, command, options = [], allowCustomInput, agentDepth = 0 } = item
  const { t } = useI18n()
  const id = useId()
  const card = useRef<HTMLElement>(null)
  const [isSubmitting, setSubmitting] = useState(false)
  const [isUnread, setUnread] = useState(true)
  const submit = async (submission: Promise<void>) => {
    setSubmitting(true)
    await submission
    setSubmitting(false)
  }
  const answer = (given: HomeAgentInteractionAnswer) => void submit(onAnswer(interactionId, given))
  const dismiss = () => void submit(onDismiss(interactionId))

  useEffect(() => {
    const { activeElement } = document
    // The question doesn't take the focus while the user is writing a message in the text field.
    if (activeElement instanceof HTMLTextAreaElement && activeElement.value) return
    const field = options.length === 0 && card.current!.querySelector('input')
    ;(field || card.current!).focus()
  }, [options.length])

  useEffect(() => {
    const timer = setTimeout(() => setUnread(false), BUTTONS_DISABLED_MS)
    return () => clearTimeout(timer)
  }, [])

  useAnswerKeys(card, key => {
    if (isSubmitting) return
    const index = [...ANSWER_KEYS].indexOf(key.toUpperCase())
    const option = options[index]
    if (option) answer({ type: 'option', optionId: option.id, value: option.value })
    else if (index === options.length) dismiss()
  })

  const asking =
    agentDepth > 0 ? `${subAgentName(item, t)} ${t('需要你的回答。')}` : t('Nuvra Agent 需要你的回答。')
  return (
    <section
      ref={card}
      className="agent-question"
      tabIndex={-1}
      aria-live="polite"
      aria-labelledby={`${id}-question`}
      aria-describedby={`${id}-about ${id}-command`}
    >
      <div className="agent-question__text selectable">
        <h2 id={`${id}-question`}>{question}</h2>
        <p id={`${id}-about`}>{item.description || asking}</p>
        {command && <pre id={`${id}-command`}>{command}</pre>}
      </div>
      {/* biome-ignore lint/a11y/useSemanticElements: a <fieldset> would draw a frame */}
      <div role="group" aria-label={t('需要你回答')} className="agent-question__options">
        {options.map(({ id, label, description, value }, index) => (
          <OptionButton
            key={id}
            index={index}
            isDefault={index === 0}
            isDisabled={isSubmitting || isUnread}
            onClick={() => answer({ type: 'option', optionId: id, value })}
          >
            <strong>{label}</strong>
            {description && <small>{description}</small>}
          </OptionButton>
        ))}
        {allowCustomInput && (
          <CustomAnswer isDisabled={isSubmitting} onSubmit={value => answer({ type: 'custom', value })} />
        )}
        <OptionButton index={options.length} isDisabled={isSubmitting || isUnread} onClick={dismiss}>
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
  const key = ANSWER_KEYS[index]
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

function CustomAnswer({ isDisabled, onSubmit }: { isDisabled: boolean; onSubmit: (text: string) => void }) {
  const { t } = useI18n()
  const [written, setWritten] = useState('')
  const text = written.trim()
  const submit = (event: FormEvent) => {
    event.preventDefault()
    if (text) onSubmit(text)
  }
  return (
    <form className="agent-question__custom" onSubmit={submit}>
      <input
        value={written}
        placeholder={t('输入你的回答')}
        aria-label={t('输入你的回答')}
        onChange={event => setWritten(event.target.value)}
      />
      <IconButton type="submit" label={t('提交回答')} disabled={!text || isDisabled}>
        <ArrowUp />
      </IconButton>
    </form>
  )
}
