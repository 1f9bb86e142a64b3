import { useEffect, useEffectEvent, useRef } from 'react'
import { useI18n } from '../../base/i18n'
import { useToast } from '../../widgets/toasts'
import { useWindowEvent } from '../../widgets/useWindowEvent'
import type { AgentConversationController } from '../conversation/controller'
import { agentErrorMessage } from './error-messages'
import type { AgentTurn } from './turns'

const SHOWN_MS = 4000

interface ErrorToasts {
  agent: Pick<AgentConversationController, 'error' | 'clearError' | 'sending'>
  lastTurn: AgentTurn | undefined
  onRetry: (message: string) => void
}

/**
 * Shows each error of the agent once, in a toast. Since users work in other windows during most turns, the
 * toast disappears only after a while with the focus in this window. If the last message got no answer, the
 * toast has a button that sends it again.
 */
export function useErrorToasts({ agent, lastTurn, onRetry }: ErrorToasts): void {
  const { error, clearError, sending } = agent
  const { t } = useI18n()
  const toast = useToast()
  const shownId = useRef<number | null>(null)

  const forget = useEffectEvent(() => {
    if (shownId.current !== null) toast.dismiss(shownId.current)
  })
  // The next message, typed or dictated, removes the toast.
  useEffect(() => {
    if (sending) forget()
  }, [sending])

  const show = useEffectEvent((shown: NonNullable<typeof error>) => {
    forget()
    shownId.current = toast.show(agentErrorMessage(shown, t), {
      iconVariant: 'warn',
      autoDismissMs: SHOWN_MS,
      autoDismiss: document.hasFocus(),
    })
    clearError()
  })
  useEffect(() => {
    if (error) show(error)
  }, [error])

  const waitForUser = () => {
    if (shownId.current !== null) toast.update(shownId.current, { autoDismiss: document.hasFocus() })
  }
  useWindowEvent('focus', waitForUser)
  // The toast stays while the window lacks the focus, which a new window may at first have reported wrongly.
  useWindowEvent('blur', waitForUser)
  const offerRetry = useEffectEvent((message: string | undefined) => {
    const id = shownId.current
    if (id === null) return
    const retry = { label: t('重试'), onClick: () => onRetry(message!) }
    toast.update(id, { action: message ? retry : undefined })
  })
  // Offers to send the message again only after its turn has ended. The error arrives before that.
  const unanswered = sending || lastTurn?.final ? undefined : lastTurn?.user?.content.trim()
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new error has a new toast without a button
  useEffect(() => offerRetry(unanswered), [unanswered, error])
}
