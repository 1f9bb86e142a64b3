import { useI18n } from '../../base/i18n'
import { useSettings, useSettingsChange } from '../../base/settings-draft/settings'
import { useSnapshot } from '../../base/snapshots'
import { Button } from '../../widgets/Button'
import { EntryField } from '../../widgets/EntryField'
import { NumberField } from '../../widgets/NumberField'
import { SettingRow } from '../../widgets/SettingRow'
import { SettingsGroup } from '../../widgets/SettingsGroup'
import { parseBlockedExtensions } from './blocked-extensions'
import { useExportOfAllNotes } from './useExportOfAllNotes'

export function AiNotesTab() {
  const { t } = useI18n()
  const change = useSettingsChange()
  const trashRetentionDays = useSettings(settings => settings.trashRetentionDays)
  const attachmentMaxMB = useSettings(settings => settings.attachmentMaxMB)
  const blockedExtensions = useSettings(settings => settings.attachmentBlockedExtensions)
  const hasNotes = useSnapshot(({ notes }) => notes.length > 0)
  const { isExporting, exportAll } = useExportOfAllNotes()

  return (
    <>
      <SettingsGroup title={t('笔记与回收站')}>
        <SettingRow label={t('回收站保留期')} hint={t('到期后永久删除。')}>
          <NumberField
            ariaLabel={t('回收站保留期')}
            min={7}
            max={365}
            unit={t('天')}
            value={trashRetentionDays}
            onChange={days => change({ trashRetentionDays: days })}
          />
        </SettingRow>
        <SettingRow label={t('附件大小上限 (MB)')}>
          <NumberField
            ariaLabel={t('附件大小上限 (MB)')}
            min={1}
            max={2048}
            value={attachmentMaxMB}
            onChange={megabytes => change({ attachmentMaxMB: megabytes })}
          />
        </SettingRow>
        <SettingRow label={t('禁止的附件类型')} hint={t('用逗号分隔，如 .exe, .app')} isWide>
          <EntryField
            className="setting-input--full"
            aria-label={t('禁止的附件类型')}
            value={blockedExtensions.join(', ')}
            onEnter={text => change({ attachmentBlockedExtensions: parseBlockedExtensions(text) })}
          />
        </SettingRow>
      </SettingsGroup>
      <SettingsGroup title={t('导出')}>
        <SettingRow label={t('导出所有笔记')} hint={t('每篇笔记存为一个 Markdown 文件，以开头文字命名。')}>
          <Button variant="primary" disabled={isExporting || !hasNotes} onClick={() => void exportAll()}>
            {t(isExporting ? '正在导出…' : '选择文件夹…')}
          </Button>
        </SettingRow>
      </SettingsGroup>
    </>
  )
}
