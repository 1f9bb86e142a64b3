import { type KeyboardEvent, useEffect, useId, useState } from 'react'
import type { InstalledApp } from '#shared/settings/schema'
import { useI18n } from '../../base/i18n'
import { Button, PlainButton } from '../../widgets/Button'
import { findApps, ICONS_AHEAD, wantedIconCount } from './app-search'
import { InstalledAppIcon } from './InstalledAppIcon'
import type { InstalledAppIcons, InstalledAppList } from './installed-apps'

interface InstalledAppPickerProps {
  installed: InstalledAppList
  icons: InstalledAppIcons
  /** Identifiers of those that can't be picked any more. */
  taken: readonly string[]
  onAdd: (app: InstalledApp) => void
}

/** Finds an application of this computer by its name: one is chosen, then added. */
export function InstalledAppPicker({ installed, icons, taken, onAdd }: InstalledAppPickerProps) {
  const { t } = useI18n()
  const [query, setQuery] = useState('')
  const [chosen, setChosen] = useState<InstalledApp | null>(null)
  const [isOpen, setOpen] = useState(false)
  const [iconCount, setIconCount] = useState(ICONS_AHEAD)
  const menuId = useId()
  const candidates = findApps(
    installed.apps.filter(({ identifier }) => !taken.includes(identifier)),
    query,
  )
  const hasNone = !installed.loading && !installed.loadFailed && installed.apps.length === 0

  const wantedIcons = candidates
    .slice(0, iconCount)
    .map(app => app.identifier)
    .join('\n')
  useEffect(() => icons.load(wantedIcons.split('\n').filter(Boolean)), [icons.load, wantedIcons])

  const search = (text: string) => {
    setQuery(text)
    setIconCount(ICONS_AHEAD)
  }
  const choose = (app: InstalledApp) => {
    search(app.name)
    setChosen(app)
    setOpen(false)
  }
  const add = (app: InstalledApp) => {
    onAdd(app)
    search('')
    setChosen(null)
    setOpen(false)
  }
  const handleKey = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
    event.preventDefault()
    if (chosen) add(chosen)
    else if (candidates[0]) choose(candidates[0])
  }

  const isMenuShown = isOpen && candidates.length > 0
  return (
    <div className="app-picker">
      <input
        className="setting-input"
        role="combobox"
        aria-expanded={isMenuShown}
        aria-controls={menuId}
        aria-label={t('搜索已安装应用')}
        placeholder={t(
          (installed.loading && '正在读取已安装应用...') ||
            (hasNone && '没有找到已安装的应用') ||
            '搜索已安装应用',
        )}
        disabled={hasNone}
        value={query}
        onChange={event => {
          search(event.target.value)
          setChosen(null)
          setOpen(true)
        }}
        onFocus={() => {
          setOpen(true)
          void installed.load()
        }}
        onBlur={() => setOpen(false)}
        onKeyDown={handleKey}
      />
      <Button disabled={!chosen} onClick={() => chosen && add(chosen)}>
        {t('添加')}
      </Button>
      {isMenuShown && (
        <div
          id={menuId}
          className="app-picker__menu"
          role="listbox"
          aria-label={t('搜索已安装应用')}
          onMouseDown={event => event.preventDefault()}
          onScroll={({ currentTarget }) => setIconCount(Math.max(iconCount, wantedIconCount(currentTarget)))}
        >
          {candidates.map(app => (
            <PlainButton
              key={app.identifier}
              className="app-row"
              role="option"
              aria-selected={app === chosen}
              tabIndex={-1}
              onClick={() => choose(app)}
            >
              <InstalledAppIcon name={app.name} url={icons.urls.get(app.identifier) ?? app.iconDataUrl} />
              <span className="setting-row__info">
                <span className="setting-row__label">{app.name}</span>
                <span className="setting-row__hint">{app.identifier}</span>
              </span>
            </PlainButton>
          ))}
        </div>
      )}
    </div>
  )
}
