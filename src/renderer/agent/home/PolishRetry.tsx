import { useState } from 'react'
import type { PolishRetryResult } from '#shared/dictation/requests'
import { useDesktopApi } from '../../base/BridgeGate'
import { useI18n } from '../../base/i18n'
import { useSnapshot } from '../../base/snapshots'
import { Button } from '../../widgets/Button'

type FailureReason = Extract<PolishRetryResult, { ok: false }>['reason']

/** Translation keys that say why the text couldn't be polished again. */
const FAILURE_MESSAGES: Record<FailureReason, string> = {
  expired: '会话已过期，请重新录音',
  transcript_missing: '会话已过期，请重新录音',
  unauthorized: '登录已过期，请重新登录',
  unavailable: '服务繁忙，稍后重试',
  error: '重试失败',
}

/** A button that polishes the last dictation again after a failure. The new text goes to the clipboard. */
export function PolishRetry() {
  const api = useDesktopApi()
  const { t } = useI18n()
  const retryable = useSnapshot(({ retryablePolish }) => retryablePolish)
  const [isRunning, setRunning] = useState(false)
  const [failure, setFailure] = useState<string | null>(null)
  const retry = async () => {
    setRunning(true)
    setFailure(null)
    try {
      const answer = await api.retryRealtimePolish()
      if (!answer.ok) setFailure(FAILURE_MESSAGES[answer.reason])
    } catch (error) {
      console.error('[nuv-renderer] retry realtime polish failed', error)
      setFailure(FAILURE_MESSAGES.error)
    }
    setRunning(false)
  }
  return (
    <>
      {retryable && retryable.expiresAt > Date.now() && (
        <Button variant="primary" size="sm" disabled={isRunning} onClick={() => void retry()}>
          {isRunning ? t('正在重试……') : t('重试整理')}
        </Button>
      )}
      {/* This message stays when the button is gone, since it says why another retry isn't possible. */}
      {failure && (
        <p className="dictation-strip__failure" role="alert">
          {t(failure)}
        </p>
      )}
    </>
  )
}
