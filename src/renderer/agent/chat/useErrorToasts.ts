import { useEffect, useEffectEvent, useRef } from 'react'
import { useI18n } from '../../base/i18n'
import { useToast } from '../../widgets/toasts'
import type { AgentConversationController } from '../conversation/controller'
import { agentErrorMessage } from './error-messages'
import type { AgentTurn } from './turns'

const SHOWN_MS = 4000

interface ErrorToasts {
  agent: Pick<AgentConversationController, 'error' | 'clearError' | 'sending'>
  lastTurn: AgentTurn | undefined
  onRetry: (message: string) => void
}

/** Tells each failure once. From there, a message that got no answer can be sent again. */
export function useErrorToasts({ agent, lastTurn, onRetry }: ErrorToasts): void {
  const { error, clearError, sending } = agent
  const { t } = useI18n()
  const toast = useToast()
  const shownId = useRef<number | null>(null)

  const show = useEffectEvent((shown: NonNullable<typeof error>) => {
    const options = { iconVariant: 'warn', autoDismissMs: SHOWN_MS } as const
    shownId.current = toast.show(agentErrorMessage(shown, t), options)
    clearError()
  })
  useEffect(() => {
    if (error) show(error)
  }, [error])

  const offerRetry = useEffectEvent((message: string | undefined) => {
    const id = shownId.current
    if (id === null) return
    const retry = () => {
      toast.dismiss(id)
      onRetry(message!)
    }
    toast.update(id, { action: message ? { label: t('重试'), onClick: retry } : undefined })
  })
  // A turn tells its failure before it ends.
  const unanswered = sending || lastTurn?.final ? undefined : lastTurn?.user?.content.trim()
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new toast has no button yet
  useEffect(() => offerRetry(unanswered), [unanswered, error])
}
