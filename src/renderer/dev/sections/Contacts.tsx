/*
 * Edits the stored `systemContacts` directly, to put the contacts into states such as synced,
 * emptied or never imported. The buttons and the switch all save through `change`, which passes a
 * function to `saveDebugSettings`, so each patch is computed from the settings read at save time.
 * The controls are locked during a save, and the description sums up the contacts in the current
 * snapshot.
 */
import { useState } from 'react'
import type { SystemContacts } from '#shared/settings/schema'
import { useI18n } from '../../base/i18n'
import { useSnapshot } from '../../base/snapshots'
import { Button } from '../../widgets/Button'
import { SettingRow } from '../../widgets/SettingRow'
import { SettingsGroup } from '../../widgets/SettingsGroup'
import { Switch } from '../../widgets/Switch'
import { useDebugSettings } from '../debug-settings'
import { generateFakeContactNames } from '../fake-contacts'
import { PanelField } from '../PanelField'

/**
 * Applied twice: as the field's `max`, and again in `injectNames`, because `max` doesn't stop a
 * larger number from being typed.
 */
const MOST_NAMES = 500

export function ContactsSection() {
  const { t } = useI18n()
  const { saveDebugSettings, isSaving } = useDebugSettings()
  const contacts = useSnapshot(({ settings }) => settings.systemContacts)
  // Kept as text so that the field can be empty while someone types; it is parsed only on
  // injection.
  const [count, setCount] = useState('50')

  // A patch replaces whole top-level settings, so `systemContacts` is rebuilt from its current
  // fields; without the inner spread, those not in `changed` would be lost. `changed` receives the
  // current contacts, which lets the blocklist button append to the stored `removedNames`.
  const change = (changed: (current: SystemContacts) => Partial<SystemContacts>, done?: string) =>
    saveDebugSettings(
      ({ systemContacts }) => ({ systemContacts: { ...systemContacts, ...changed(systemContacts) } }),
      done,
    )
  const injectNames = () => {
    // Empty or non-numeric text parses to `NaN`, which becomes 0, and the result is held between 0
    // and 500: "12.7" gives 12, "-5" gives 0 and "900" gives 500.
    const wanted = Math.min(MOST_NAMES, Math.max(0, Number.parseInt(count, 10) || 0))
    const names = generateFakeContactNames(wanted)
    // Zero clears `names` alone. `importedAt` and `enabled` stay as they were, so contacts with an
    // import time still read as synced.
    if (wanted === 0) return change(() => ({ names }), t('已清空姓名'))
    const importedAt = new Date().toISOString()
    return change(
      () => ({ names, importedAt, enabled: true }),
      t('已注入 {{count}} 个测试姓名', { count: wanted }),
    )
  }

  return (
    <SettingsGroup
      title={t('通讯录调试')}
      description={t('直接改写 systemContacts 数据，让设置页中的真实组件自然渲染各种状态。当前：{{label}}', {
        label: labelOf(contacts),
      })}
    >
      <SettingRow
        label={t('注入伪造姓名')}
        hint={t('写入 N 个中英混合的伪造姓名并标记为已导入。N=0 时只清空 names（保留其余字段）。')}
      >
        <div className="dev-controls">
          <PanelField
            type="number"
            min={0}
            max={MOST_NAMES}
            step={10}
            aria-label={t('注入伪造姓名')}
            disabled={isSaving}
            value={count}
            onChange={setCount}
          />
          <Button disabled={isSaving} onClick={injectNames}>
            {t('注入')}
          </Button>
        </div>
      </SettingRow>
      <SettingRow
        label={t('云端纠错开关')}
        hint={t('切换 systemContacts.enabled（真实组件顶栏的那颗 toggle），便于对比启用与禁用时的徽章配色。')}
      >
        <Switch
          ariaLabel={t('云端纠错开关')}
          disabled={isSaving}
          checked={contacts.enabled}
          onChange={enabled => void change(() => ({ enabled }))}
        />
      </SettingRow>
      <SettingRow
        label={t('清除导入时间戳')}
        hint={t('把 importedAt 置空但保留 names，用于模拟"曾经导入过但时间不明"的边界情况。')}
      >
        <Button
          disabled={isSaving || !contacts.importedAt}
          onClick={() => change(() => ({ importedAt: '' }), t('已清除时间戳'))}
        >
          {t('清除')}
        </Button>
      </SettingRow>
      <SettingRow
        label={t('添加黑名单条目')}
        hint={t(
          '给 removedNames 追加一条伪造姓名。配合清空 names 可以触发"names=0 / removedNames>0"的已导入状态。',
        )}
      >
        <Button
          disabled={isSaving}
          onClick={() =>
            change(
              ({ removedNames }) => ({ removedNames: [...removedNames, `黑名单${removedNames.length + 1}`] }),
              t('已追加黑名单条目'),
            )
          }
        >
          {t('追加一条')}
        </Button>
      </SettingRow>
      <SettingRow
        label={t('完全重置通讯录数据')}
        hint={t('把 systemContacts 全部字段清零，真实组件会立刻回到"授权并导入通讯录"的空态。')}
      >
        <Button
          disabled={isSaving}
          onClick={() =>
            change(
              () => ({ enabled: false, names: [], removedNames: [], importedAt: '' }),
              t('已完全重置通讯录数据'),
            )
          }
        >
          {t('重置')}
        </Button>
      </SettingRow>
    </SettingsGroup>
  )
}

/**
 * Names decide first: 50 names with `enabled` set give "synced · 50 names · on". Without names, a
 * removed entry or an import time still counts as synced, so "empty" needs all three to be
 * missing.
 */
function labelOf({ enabled, names, removedNames, importedAt }: SystemContacts): string {
  if (names.length > 0) return `synced · ${names.length} names · ${enabled ? 'on' : 'off'}`
  return removedNames.length > 0 || importedAt ? 'synced · 0 names' : 'empty'
}
