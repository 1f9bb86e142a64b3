/*
 * Shows where the agent's language model comes from and lets the user change it, with the web
 * search settings below. An `AgentModelSettings` object holds the state and does the loading and
 * saving; the panel subscribes to it and hands it on to the groups that edit more of it. Failures
 * appear as banners around the groups.
 */
import { Cloud, KeyRound, type LucideIcon, TriangleAlert } from 'lucide-react'
import { RadioGroup } from 'radix-ui'
import { useEffect, useState, useSyncExternalStore } from 'react'
import type { AgentModelSource } from '#shared/settings/vocabulary'
import { useDesktopApi } from '../../base/BridgeGate'
import { useI18n } from '../../base/i18n'
import { SettingsGroup } from '../../widgets/SettingsGroup'
import { AgentModelSettings, ENCRYPTION_UNAVAILABLE } from './model-settings'
import { OwnModelRows } from './OwnModelRows'
import { WebSearchGroup } from './WebSearchGroup'
import './AgentModelPanel.css'

interface AgentModelPanelProps {
  /** Called when the source of the language model has changed. Later renders can't replace the function. */
  onSourceChange: () => void
}

/** The settings for the agent's language model and its web search. */
export function AgentModelPanel({ onSourceChange }: AgentModelPanelProps) {
  const { t } = useI18n()
  const api = useDesktopApi()
  // The initializer runs on the first render only, so one object keeps its state and subscribers
  // across renders.
  const [settings] = useState(() => new AgentModelSettings(api, onSourceChange))
  const state = useSyncExternalStore(settings.subscribe, settings.read)
  // `void` keeps the result of `load` from reaching React, which would take it for a clean-up
  // function.
  useEffect(() => void settings.load(), [settings])
  const { config, isLoadFailed, saveFailure } = state
  // Until the configuration has loaded, the cloud option appears selected.
  const source = config?.source ?? 'nuv'

  // The rows for the user's own model test `config?.source` rather than `source`, which also
  // proves to TypeScript that `config` is present.
  return (
    <>
      {!config && isLoadFailed && <Banner text={t('配置读取失败，请重试。')} />}
      {config?.encryptionAvailable === false && <Banner text={t(ENCRYPTION_UNAVAILABLE)} />}
      <SettingsGroup title={t('模型来源')}>
        <RadioGroup.Root
          className="model-sources"
          value={source}
          onValueChange={chosen => settings.selectSource(chosen as AgentModelSource)}
          aria-label={t('模型来源')}
        >
          <ModelSourceOption
            source="nuv"
            icon={Cloud}
            title={t('Nuvra 云端')}
            description={t('开箱即用，无需任何设置。')}
          />
          <ModelSourceOption
            source="byok"
            icon={KeyRound}
            title={t('自带 Key')}
            description={t('连接你自己的 OpenAI 兼容接口。')}
          />
        </RadioGroup.Root>
        {config?.source === 'byok' && <OwnModelRows {...{ config, state, settings }} />}
      </SettingsGroup>
      <WebSearchGroup {...{ state, settings }} />
      {saveFailure && <Banner text={t(saveFailure)} />}
    </>
  )
}

interface ModelSourceOptionProps {
  source: AgentModelSource
  icon: LucideIcon
  title: string
  description: string
}

/**
 * `icon` is renamed because JSX treats a lowercase tag as an HTML element.
 */
function ModelSourceOption({ source, icon: Icon, title, description }: ModelSourceOptionProps) {
  return (
    <RadioGroup.Item value={source} className="model-source">
      <Icon size={20} aria-hidden />
      <span className="setting-row__info">
        <span className="setting-row__label">{title}</span>
        <span className="setting-row__hint">{description}</span>
      </span>
    </RadioGroup.Item>
  )
}

/**
 * Expects translated text. The `alert` role has screen readers announce it when it appears.
 */
function Banner({ text }: { text: string }) {
  return (
    <p className="agent-model-banner" role="alert">
      <TriangleAlert size={16} aria-hidden />
      {text}
    </p>
  )
}
