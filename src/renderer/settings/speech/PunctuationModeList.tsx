/*
 * Offers the punctuation modes as a radio group, each with an example of its result. The rows are
 * made from one table, the selected one comes from the settings, and a selection is written
 * straight back there.
 */
import { Check } from 'lucide-react'
import { RadioGroup } from 'radix-ui'
import type { UserSettings } from '#shared/settings/schema'
import { useI18n } from '../../base/i18n'
import { useSettings, useSettingsChange } from '../../base/settings-draft/settings'
import { SettingsGroup } from '../../widgets/SettingsGroup'

/**
 * Derived from the settings type, so a mode that the schema doesn't know fails type checking in
 * the table below.
 */
type PunctuationMode = UserSettings['punctuationMode']

/**
 * The order here is the order on screen. Labels and examples are translation keys, translated at
 * rendering. The examples share the same words, so that they differ in punctuation alone.
 */
const PUNCTUATION_MODES: { value: PunctuationMode; label: string; example: string }[] = [
  { value: 'full', label: '添加完整标点', example: '今天下午开会吗？我们三点碰头。' },
  { value: 'no_trailing_period', label: '结尾不加句号', example: '今天下午开会吗？我们三点碰头' },
  { value: 'space', label: '空格代替标点', example: '今天下午开会吗 我们三点碰头' },
  { value: 'none', label: '不加标点', example: '今天下午开会吗我们三点碰头' },
]

export function PunctuationModeList() {
  const { t } = useI18n()
  const change = useSettingsChange()
  const punctuationMode = useSettings(settings => settings.punctuationMode)
  // Radix passes the value as a plain string. The cast to PunctuationMode holds because the items
  // take their values from the table.
  return (
    <SettingsGroup title={t('标点设置')}>
      <RadioGroup.Root
        value={punctuationMode}
        onValueChange={value => change({ punctuationMode: value as PunctuationMode })}
        aria-label={t('标点设置')}
      >
        {PUNCTUATION_MODES.map(({ value, label, example }) => (
          <RadioGroup.Item key={value} value={value} className="setting-row punctuation-mode">
            <span className="setting-row__info">
              <span className="setting-row__label">{t(label)}</span>
              <span className="setting-row__hint">{t(example)}</span>
            </span>
            <RadioGroup.Indicator asChild>
              <Check size={16} aria-hidden />
            </RadioGroup.Indicator>
          </RadioGroup.Item>
        ))}
      </RadioGroup.Root>
    </SettingsGroup>
  )
}
