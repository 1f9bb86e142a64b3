import { type KeyboardEvent, useEffect, useId, useState } from 'react'
import type { InstalledApp } from '#shared/settings/schema'
import { useI18n } from '../../base/i18n'
import { Button } from '../../widgets/Button'
import { InstalledAppMenu } from './InstalledAppMenu'
import type { InstalledAppIcons, InstalledAppList } from './installed-apps'

/** The icons of this many applications below the visible ones are loaded in advance. */
const ICONS_AHEAD = 24
const APP_ROW_HEIGHT = 48

interface InstalledAppPickerProps {
  installed: InstalledAppList
  icons: InstalledAppIcons
  /** Identifiers of the applications that are already in the list and can't be added again. */
  taken: readonly string[]
  onAdd: (app: InstalledApp) => void
}

/** Finds an installed application by its name or identifier. The user selects it, then adds it. */
export function InstalledAppPicker({ installed, icons, taken, onAdd }: InstalledAppPickerProps) {
  const { t } = useI18n()
  const [query, setQuery] = useState('')
  const [chosen, setChosen] = useState<InstalledApp | null>(null)
  const [isOpen, setOpen] = useState(false)
  /** Index of the application that Enter selects. */
  const [highlight, setHighlight] = useState(0)
  const [iconCount, setIconCount] = useState(ICONS_AHEAD)
  const menuId = useId()
  const candidates = findApps(
    installed.apps.filter(({ identifier }) => !taken.includes(identifier)),
    query,
  )
  const isMenuShown = isOpen && candidates.length > 0
  const hasNone = !installed.loading && !installed.loadFailed && installed.apps.length === 0

  const wantedIcons = candidates
    .slice(0, iconCount)
    .map(({ identifier }) => identifier)
    .join('\n')
  useEffect(() => icons.load(wantedIcons.split('\n').filter(Boolean)), [icons.load, wantedIcons])

  const search = (text: string) => {
    setQuery(text)
    setHighlight(0)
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
    if (event.nativeEvent.isComposing) return
    const highlighted = candidates[highlight]
    if (event.key === 'Enter' && chosen) add(chosen)
    else if (event.key === 'Enter' && highlighted) choose(highlighted)
    else if (event.key === 'ArrowDown') setHighlight(Math.min(highlight + 1, candidates.length - 1))
    else if (event.key === 'ArrowUp') setHighlight(Math.max(highlight - 1, 0))
    else if (event.key === 'Escape') setOpen(false)
    else return
    event.preventDefault()
  }

  const placeholder =
    (installed.loading && t('正在读取已安装应用...')) ||
    (hasNone && t('没有找到已安装的应用')) ||
    t('搜索已安装应用')
  return (
    <div className="app-picker">
      <input
        className="setting-input"
        role="combobox"
        aria-expanded={isMenuShown}
        aria-controls={menuId}
        aria-activedescendant={isMenuShown ? `${menuId}-${highlight}` : undefined}
        aria-label={t('搜索已安装应用')}
        placeholder={placeholder}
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
        <InstalledAppMenu
          id={menuId}
          apps={candidates}
          icons={icons}
          highlight={highlight}
          onHighlight={setHighlight}
          onChoose={choose}
          onScroll={menu => setIconCount(Math.max(iconCount, wantedIconCount(menu)))}
        />
      )}
    </div>
  )
}

/** Finds the applications whose name and identifier together contain every word of the query. */
function findApps(apps: readonly InstalledApp[], query: string): InstalledApp[] {
  const words = query.toLowerCase().split(/\s+/)
  return apps.filter(({ name, identifier }) => {
    const text = `${name} ${identifier}`.toLowerCase()
    return words.every(word => text.includes(word))
  })
}

/** Number of rows, from the top of the list, whose icons are needed at its scroll position. */
function wantedIconCount({ scrollTop, clientHeight }: Pick<Element, 'scrollTop' | 'clientHeight'>): number {
  return Math.ceil((scrollTop + clientHeight) / APP_ROW_HEIGHT) + ICONS_AHEAD
}
