/*
 * Shows the rows for the address, API key and name of a language model that the user brings, and a
 * button that tests them. The component holds no state: what the user types goes to `settings` as
 * a draft, comes back through `state`, and is saved when the field loses the focus. The test saves
 * whatever is still unsaved before it asks for a result, so it runs with what the fields show.
 */
import { use } from 'react'
import type { AgentModelConfigView } from '#shared/agent/model'
import { DEFAULT_BYOK_BASE_URL } from '#shared/settings/vocabulary'
import { useI18n } from '../../base/i18n'
import { ControlHint } from '../../widgets/control-hint'
import { SettingRow } from '../../widgets/SettingRow'
import type { AgentModelSettings, AgentModelSettingsState } from './model-settings'
import { SecretKeyInput } from './SecretKeyInput'
import { TestRow } from './TestRow'

interface OwnModelRowsProps {
  config: AgentModelConfigView
  state: AgentModelSettingsState
  settings: AgentModelSettings
}

/** Settings for the user's own language model: its address, API key and name. */
export function OwnModelRows({ config, state, settings }: OwnModelRowsProps) {
  const { t } = useI18n()
  // Without encryption only the key field is disabled. The address and the model name can still be
  // edited and saved.
  const { byok, encryptionAvailable } = config
  return (
    <>
      <SettingRow label="Base URL" hint={t('OpenAI 兼容接口地址。')}>
        <ConfigText
          label="Base URL"
          value={state.texts.baseUrl ?? byok.baseUrl}
          placeholder={DEFAULT_BYOK_BASE_URL}
          onWrite={text => settings.writeText('baseUrl', text)}
          onLeave={() => void settings.saveTexts('baseUrl')}
        />
      </SettingRow>
      <SettingRow label="API Key" hint={t('只加密保存在这台电脑上，不会上传到 Nuvra。')}>
        <SecretKeyInput
          label="API Key"
          configuredMask={byok.key.masked}
          draft={state.keys.model ?? ''}
          placeholder="sk-…"
          disabled={!encryptionAvailable}
          onDraftChange={key => settings.writeKey('model', key)}
          onSave={() => void settings.saveKey('model')}
        />
      </SettingRow>
      <SettingRow label={t('模型')} hint={t('必须支持工具调用（function calling）。')}>
        <ConfigText
          label={t('模型')}
          value={state.texts.model ?? byok.model}
          placeholder={t('例如 gpt-4.1-mini')}
          onWrite={text => settings.writeText('model', text)}
          onLeave={() => void settings.saveTexts('model')}
        />
      </SettingRow>
      <TestRow probe={state.modelProbe} variant="primary" onTest={() => void settings.testModel()}>
        {t('测试连接')}
      </TestRow>
    </>
  )
}

interface ConfigTextProps {
  label: string
  value: string
  placeholder: string
  onWrite: (text: string) => void
  onLeave: () => void
}

/**
 * A controlled input: `value` changes only after `onWrite` has stored the draft and the parent has
 * rendered again. `onLeave` runs on every blur, even when nothing was typed; that is harmless
 * because `saveTexts` skips fields without a draft and sends no request when the trimmed text
 * equals the saved one.
 */
function ConfigText({ label, value, placeholder, onWrite, onLeave }: ConfigTextProps) {
  return (
    <input
      className="setting-input setting-input--wide"
      spellCheck={false}
      aria-label={label}
      aria-describedby={use(ControlHint)}
      value={value}
      placeholder={placeholder}
      onChange={event => onWrite(event.target.value)}
      onBlur={onLeave}
    />
  )
}
