/*
 * Draws the list of matching applications and reports pointer movement, clicks and scrolling
 * through callbacks. It keeps no state: the parent owns the list and the highlight, and a new
 * highlight comes back as a prop. Pressing the mouse in the menu is kept from taking the focus, so
 * the field doesn't blur and close the menu before the click arrives.
 */
import { useLayoutEffect, useRef } from 'react'
import type { InstalledApp } from '#shared/settings/schema'
import { useI18n } from '../../base/i18n'
import { PlainButton } from '../../widgets/Button'
import { classNames } from '../../widgets/class-names'
import { InstalledAppIcon } from './InstalledAppIcon'
import type { InstalledAppIcons } from './installed-apps'

interface InstalledAppMenuProps {
  /**
   * Also the prefix of the row ids, such as "menu-3" for the fourth row. The search field builds
   * the same string for aria-activedescendant, so both must change together.
   */
  id: string
  apps: InstalledApp[]
  icons: InstalledAppIcons
  /**
   * Index into apps, not an identifier.
   */
  highlight: number
  onHighlight: (place: number) => void
  onChoose: (app: InstalledApp) => void
  onScroll: (menu: HTMLElement) => void
}

/** The applications found, in a menu at the search field. The focus stays in the field. */
export function InstalledAppMenu(props: InstalledAppMenuProps) {
  const { id, apps, icons, highlight, onHighlight, onChoose, onScroll } = props
  const { t } = useI18n()
  const menuRef = useRef<HTMLDivElement>(null)
  // 'nearest' leaves a row that is already fully visible where it is. The lookup relies on the
  // rows being direct children in the order of apps, and does nothing if the index has no row.
  useLayoutEffect(() => {
    menuRef.current!.children[highlight]?.scrollIntoView({ block: 'nearest' })
  }, [highlight])
  return (
    <div
      ref={menuRef}
      id={id}
      className="floating-panel app-picker__menu"
      role="listbox"
      aria-label={t('搜索已安装应用')}
      onMouseDown={event => event.preventDefault()}
      onScroll={event => onScroll(event.currentTarget)}
    >
      {apps.map((app, place) => (
        <PlainButton
          key={app.identifier}
          id={`${id}-${place}`}
          className={classNames('app-row', place === highlight && 'app-row--highlighted')}
          role="option"
          aria-selected={place === highlight}
          tabIndex={-1}
          onPointerMove={() => onHighlight(place)}
          onClick={() => onChoose(app)}
        >
          <InstalledAppIcon name={app.name} url={icons.urls.get(app.identifier) ?? app.iconDataUrl} />
          <span className="setting-row__info">
            <span className="setting-row__label">{app.name}</span>
            <span className="setting-row__hint">{app.identifier}</span>
          </span>
        </PlainButton>
      ))}
    </div>
  )
}
