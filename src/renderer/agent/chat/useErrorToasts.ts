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
 * Tells each failure once, to a user who is at the window: most turns go on while they work in another one. From there,
 * a message that got no answer can be sent again.
 */
export function useErrorToasts({ agent, lastTurn, onRetry }: ErrorToasts): void {
  const { error, clearError, sending } = agent
  const { t } = useI18n()
  const toast = useToast()
  const shownId = useRef<number | null>(null)

  const forget = useEffectEvent(() => {
    if (shownId.current !== null) toast.dismiss(shownId.current)
  })
  // The next message leaves it behind, also one that was spoken.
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
  // A window that has just been opened takes itself for the one that its user works in.
  useWindowEvent('blur', waitForUser)
  const offerRetry = useEffectEvent((message: string | undefined) => {
    const id = shownId.current
    if (id === null) return
    const retry = { label: t('重试'), onClick: () => onRetry(message!) }
    toast.update(id, { action: message ? retry : undefined })
  })
  // A turn tells its failure before it ends.
  const unanswered = sending || lastTurn?.final ? undefined : lastTurn?.user?.content.trim()
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new toast has no button yet
  useEffect(() => offerRetry(unanswered), [unanswered, error])
}
