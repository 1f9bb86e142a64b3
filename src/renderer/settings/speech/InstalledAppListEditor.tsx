import { X } from 'lucide-react'
import { useEffect } from 'react'
import type { InstalledApp } from '#shared/settings/schema'
import { useI18n } from '../../base/i18n'
import { IconButton } from '../../widgets/IconButton'
import { useRowNavigation } from '../../widgets/useRowNavigation'
import { InstalledAppIcon } from './InstalledAppIcon'
import { InstalledAppPicker } from './InstalledAppPicker'
import type { InstalledAppIcons, InstalledAppList } from './installed-apps'

interface InstalledAppListEditorProps {
  apps: readonly InstalledApp[]
  onChange: (apps: InstalledApp[]) => void
  emptyText: string
  installed: InstalledAppList
  icons: InstalledAppIcons
}

/** Edits the list of applications to which a setting applies. */
export function InstalledAppListEditor(props: InstalledAppListEditorProps) {
  const { apps, onChange, emptyText, installed, icons } = props
  const { t } = useI18n()
  const { listProps } = useRowNavigation<HTMLUListElement>()
  const identifiers = apps.map(({ identifier }) => identifier)
  const wantedIcons = identifiers.join('\n')
  useEffect(() => icons.load(wantedIcons.split('\n').filter(Boolean)), [icons.load, wantedIcons])

  return (
    <div className="setting-row setting-row--col">
      {apps.length === 0 && <p className="setting-row__hint">{emptyText}</p>}
      {apps.length > 0 && (
        <ul className="app-list" {...listProps}>
          {apps.map(app => {
            const current = installed.apps.find(({ identifier }) => identifier === app.identifier)
            const name = current?.name ?? app.name
            const url = icons.urls.get(app.identifier) ?? current?.iconDataUrl ?? app.iconDataUrl
            return (
              <li key={app.identifier} className="app-row">
                <InstalledAppIcon name={name} url={url} />
                <span className="setting-row__info">
                  <span className="setting-row__label">{name}</span>
                  <span className="setting-row__hint">{app.identifier}</span>
                </span>
                {!current && !installed.loading && <span className="app-row__tag">{t('未安装')}</span>}
                <IconButton
                  label={t('删除')}
                  onClick={() => onChange(apps.filter(({ identifier }) => identifier !== app.identifier))}
                >
                  <X />
                </IconButton>
              </li>
            )
          })}
        </ul>
      )}
      <InstalledAppPicker
        installed={installed}
        icons={icons}
        taken={identifiers}
        onAdd={({ id, name, identifier }) => onChange([...apps, { id, name, identifier }])}
      />
      {installed.loadFailed && (
        <p className="speech-tab__problem" role="alert">
          {t('读取应用列表失败，请稍后重试。')}
        </p>
      )}
    </div>
  )
}
