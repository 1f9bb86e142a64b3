/*
 * Shows the storage use and lets the user limit it, remove leftover files or delete all
 * recordings. The sizes and the cleaning phase come from useStorage, while the limit is an
 * ordinary setting. Both cleaning buttons are disabled while either cleaning runs, and the phase
 * decides which of them shows the progress text. Deleting everything goes through a confirmation
 * first; removing leftover files starts at once.
 */
import { useState } from 'react'
import { useI18n } from '../../base/i18n'
import { useSettings, useSettingsChange } from '../../base/settings-draft/settings'
import { Button } from '../../widgets/Button'
import { formatByteSize } from '../../widgets/byte-size'
import { ConfirmDialog } from '../../widgets/ConfirmDialog'
import { Select } from '../../widgets/Select'
import { SettingRow } from '../../widgets/SettingRow'
import { SettingsGroup } from '../../widgets/SettingsGroup'
import { StorageOverview } from './StorageOverview'
import { isCleaning } from './storage-tab-state'
import { useStorage } from './useStorage'

/**
 * The options of the limit, in the order shown, where 0 stands for no limit. The select works with
 * strings, so 2048 is shown as '2048' and turned back into a number when chosen.
 */
const LIMITS = [
  { megabytes: 512, label: '512 MB' },
  { megabytes: 1024, label: '1 GB' },
  { megabytes: 2048, label: '2 GB' },
  { megabytes: 5120, label: '5 GB' },
  { megabytes: 10240, label: '10 GB' },
  { megabytes: 0, label: '无限制' },
]

export function StorageTab() {
  const { t } = useI18n()
  const change = useSettingsChange()
  const limit = useSettings(settings => settings.storageLimitMB)
  const { state, cleanOrphans, cleanAll } = useStorage()
  // info can be null until sizes are known. The leftover files row is then hidden and the delete
  // button disabled, as it also is when there are 0 files.
  const { phase, info } = state
  // Just controls the confirmation dialog; whether recordings are being deleted is told by phase.
  const [isAsking, setAsking] = useState(false)

  return (
    <>
      <SettingsGroup title={t('空间概览')} cardClassName="settings-group__card--plain">
        <StorageOverview info={info} isLoading={phase === 'loading'} />
      </SettingsGroup>
      <SettingsGroup title={t('录音管理')}>
        <SettingRow label={t('存储上限')} hint={t('超出时删除最旧的录音。')}>
          <Select
            ariaLabel={t('存储上限')}
            value={String(limit)}
            onChange={value => change({ storageLimitMB: Number(value) })}
          >
            {LIMITS.map(({ megabytes, label }) => (
              <option key={megabytes} value={megabytes}>
                {t(label)}
              </option>
            ))}
          </Select>
        </SettingRow>
        {info && info.orphanCount > 0 && (
          <SettingRow
            label={t('残留文件')}
            hint={t('{{count}} 个无对应记录的录音（{{bytes}}）', {
              count: info.orphanCount,
              bytes: formatByteSize(info.orphanBytes),
            })}
          >
            <Button disabled={isCleaning(state)} onClick={() => void cleanOrphans()}>
              {t(phase === 'cleaning_orphans' ? '清理中…' : '清理')}
            </Button>
          </SettingRow>
        )}
        <SettingRow label={t('清空全部录音')} hint={t('文字记录会保留。')}>
          <Button disabled={isCleaning(state) || !info?.fileCount} onClick={() => setAsking(true)}>
            {t(phase === 'cleaning_all' ? '清理中…' : '全部清除')}
          </Button>
        </SettingRow>
      </SettingsGroup>
      <ConfirmDialog
        question={
          isAsking
            ? {
                title: t('删除所有录音文件？'),
                consequence: t('文字记录和笔记中的录音会保留。'),
                confirmLabel: t('全部清除'),
              }
            : null
        }
        isSubmitting={false}
        onCancel={() => setAsking(false)}
        onConfirm={() => {
          // The dialog closes before the deletion starts, so it never has a submitting state.
          // Progress shows on the button behind it.
          setAsking(false)
          void cleanAll()
        }}
      />
    </>
  )
}
