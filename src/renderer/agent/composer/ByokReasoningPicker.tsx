import { Brain } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import type { AgentModelConfigView } from '#shared/agent/model'
import { REASONING_EFFORT_LEVELS, type ReasoningEffortLevel } from '#shared/settings/vocabulary'
import { useDesktopApi } from '../../base/BridgeGate'
import { useI18n } from '../../base/i18n'
import { Select } from '../../widgets/Select'
import { useToast } from '../../widgets/toasts'

/** Names of the reasoning levels, not translated: the makers of models use them in every language. */
const REASONING_EFFORT_LABELS: Record<ReasoningEffortLevel, string> = {
  off: 'Off',
  low: 'Low',
  medium: 'Medium',
  high: 'High',
  xhigh: 'xHigh',
  max: 'Max',
}

/** Selects how long the language model thinks. Shown only for a model with the user's own API key. */
export function ByokReasoningPicker() {
  const api = useDesktopApi()
  const toast = useToast()
  const { t } = useI18n()
  const [config, setConfig] = useState<AgentModelConfigView | null>(null)
  const changes = useRef(0)
  useEffect(() => {
    api.agentModelConfigGet().then(setConfig, () => {})
  }, [api])
  if (config?.source !== 'byok') return null

  const choose = async (reasoningEffort: ReasoningEffortLevel) => {
    if (reasoningEffort === config.byok.reasoningEffort) return
    const change = ++changes.current
    // Ignores the response to an earlier choice, which would undo the later one on the screen.
    const show = (next: AgentModelConfigView) => change === changes.current && setConfig(next)
    show({ ...config, byok: { ...config.byok, reasoningEffort } })
    try {
      show(await api.agentModelConfigUpdate({ reasoningEffort }))
    } catch (error) {
      console.error('[nuv-renderer] save reasoning effort failed', error)
      show(config)
      toast.show(t('保存失败，请重试。'), { iconVariant: 'warn' })
    }
  }

  return (
    <Select
      className="agent-composer__reasoning"
      ariaLabel={t('推理等级')}
      icon={<Brain aria-hidden />}
      value={config.byok.reasoningEffort}
      onChange={level => void choose(level as ReasoningEffortLevel)}
    >
      {REASONING_EFFORT_LEVELS.map(level => (
        <option key={level} value={level}>
          {REASONING_EFFORT_LABELS[level]}
        </option>
      ))}
    </Select>
  )
}
