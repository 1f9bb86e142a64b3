/*
 * Renders the switches and text fields for the style profile and the memory. It keeps no values of
 * its own: each control shows what the `personalization` prop holds and passes a change to one of
 * that object's functions, which updates the value and brings it back with the next render. Saving
 * happens behind those functions, so there is no save button, and a single status line covers both
 * records.
 */
import { type ComponentProps, useId } from 'react'
import {
  MAX_ADDITIONAL_CONTEXT_LENGTH,
  MAX_AGENT_MEMORY_LENGTH,
  MAX_STYLE_INFLUENCES_LENGTH,
} from '#shared/agent/limits'
import { useI18n } from '../../base/i18n'
import { Button } from '../../widgets/Button'
import { classNames } from '../../widgets/class-names'
import { SettingRow } from '../../widgets/SettingRow'
import { SettingsGroup } from '../../widgets/SettingsGroup'
import { Switch } from '../../widgets/Switch'
import { personalizationSyncStatus } from './sync-status'
import type { PersonalizationOfUser } from './usePersonalization'
import './PersonalizationPanel.css'

/** Settings for the agent's memory of the user, and for what the user tells the agent about themselves. */
export function PersonalizationPanel({ personalization }: { personalization: PersonalizationOfUser }) {
  const { t } = useI18n()
  // The two flags are separate because the records load separately: if the memory fails to load,
  // its controls are disabled while those of the style profile still work. Both stay false during
  // loading, when edits are already kept.
  const { styleProfile, controlsDisabled, agentMemory, memoryControlsDisabled } = personalization
  // Sums up both records in one line. With the profile `saved` and the memory `dirty`, for
  // example, it reads 等待保存, as an unsaved edit outranks a finished save.
  const status = personalizationSyncStatus(personalization)
  // Turning the memory off locks its text field but not the button that clears it, so a memory
  // that is switched off can still be deleted. The button is disabled during a save and when the
  // text is empty or only spaces.
  return (
    <>
      <SettingsGroup
        title={t('个性化')}
        action={
          <span
            className={classNames('agent-personalize-sync', `agent-personalize-sync--${status.tone}`)}
            role="status"
          >
            {t(status.text)}
          </span>
        }
      >
        <SettingRow
          label={t('个性化回复')}
          hint={
            personalization.scope === 'byok'
              ? t('自带 Key 时，个性化只保存在本机，与 Nuvra 云端互不影响。')
              : undefined
          }
        >
          <Switch
            checked={styleProfile.isEnabled}
            onChange={personalization.toggleStyleProfile}
            ariaLabel={t('个性化回复')}
            disabled={controlsDisabled}
          />
        </SettingRow>
      </SettingsGroup>

      <SettingsGroup title={t('记忆')}>
        <SettingRow label={t('跨对话记忆')} hint={t('记住你的偏好和项目背景。')}>
          <Switch
            checked={agentMemory.isEnabled}
            onChange={personalization.toggleAgentMemory}
            ariaLabel={t('跨对话记忆')}
            disabled={memoryControlsDisabled}
          />
        </SettingRow>
        <TextRow
          label={t('记忆文件')}
          value={agentMemory.memory}
          onWrite={personalization.setAgentMemory}
          maxLength={MAX_AGENT_MEMORY_LENGTH}
          rows={6}
          placeholder={t('例如：用户偏好短、直接、带一点聪明的调侃；正在做 Zorvik/Nuvra。')}
          disabled={memoryControlsDisabled || !agentMemory.isEnabled}
        >
          <Button
            size="sm"
            disabled={
              memoryControlsDisabled ||
              personalization.memorySaveState === 'saving' ||
              !agentMemory.memory.trim()
            }
            onClick={personalization.clearAgentMemory}
          >
            {t('清空记忆')}
          </Button>
        </TextRow>
      </SettingsGroup>

      <SettingsGroup title={t('了解你')}>
        <TextRow
          label={t('谁影响了你的表达风格？')}
          value={styleProfile.styleInfluences}
          onWrite={personalization.setStyleInfluences}
          maxLength={MAX_STYLE_INFLUENCES_LENGTH}
          placeholder={t('列出影响 Nuvra 风格的人、品牌或作品')}
          disabled={controlsDisabled}
        />
        <TextRow
          label={t('Nuvra 还应该了解你什么？')}
          value={styleProfile.additionalContext}
          onWrite={personalization.setAdditionalContext}
          maxLength={MAX_ADDITIONAL_CONTEXT_LENGTH}
          rows={3}
          placeholder={t('例如：我喜欢简洁要点、用比喻、住在北京。')}
          disabled={controlsDisabled}
        />
      </SettingsGroup>
    </>
  )
}

interface TextRowProps
  extends Pick<ComponentProps<'textarea'>, 'placeholder' | 'disabled' | 'rows' | 'children'> {
  label: string
  value: string
  onWrite: (text: string) => void
  /**
   * Should be the limit that `styleOf` or `memoryOf` cuts the same text to, or the counter would
   * promise another length than is kept.
   */
  maxLength: number
}

/** A setting with a text field, of one line or of several `rows`, and the number of characters in it. */
function TextRow({ label, value, onWrite, maxLength, rows, children, ...field }: TextRowProps) {
  // Ties the label to its field. Several rows are on the page at once, so a fixed id would clash.
  const id = useId()
  const fieldProps = {
    id,
    value,
    maxLength,
    // Typed by the one property it reads, so that the same handler fits both the `input` and the
    // `textarea`.
    onChange: (event: { target: { value: string } }) => onWrite(event.target.value),
    ...field,
  }
  // `rows` decides the element: without it the row is a one-line `input`. The count is in UTF-16
  // units, as `maxLength` is, so an emoji such as 😀 adds 2.
  return (
    <div className="setting-row setting-row--col">
      <div className="agent-personalize-field">
        <label className="setting-row__label" htmlFor={id}>
          {label}
        </label>
        <span className="agent-personalize-field__count">
          {value.length}/{maxLength}
        </span>
      </div>
      {rows ? (
        <textarea className="setting-textarea" rows={rows} {...fieldProps} />
      ) : (
        <input className="setting-input setting-input--full" {...fieldProps} />
      )}
      {children && <div className="agent-personalize-field__action">{children}</div>}
    </div>
  )
}
