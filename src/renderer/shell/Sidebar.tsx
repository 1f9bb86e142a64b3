/*
 * Turns the list of views into navigation buttons, with the account button and the menu for new
 * items above them. It holds no navigation state: clicks go up through `onShow` and `onCreate`,
 * and the new view comes back as `activeView`. Pointing at a button, or focusing most of them,
 * already fetches the code that a click would need.
 */
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { useI18n } from '../base/i18n'
import { useSnapshot } from '../base/snapshots'
import { PlainButton } from '../widgets/Button'
import { ContextMenu } from '../widgets/ContextMenu'
import { IS_MAC } from '../widgets/platform'
import { Tooltip } from '../widgets/Tooltip'
import { useContextMenu } from '../widgets/useContextMenu'
import type { Destination } from './navigation'
import { prefetchView, VIEWS, type ViewId } from './views'
import './Sidebar.css'

/** The settings are shown apart from the other views, at the bottom of the sidebar. */
const SETTINGS = VIEWS.find(({ id }) => id === 'settings')!

interface SidebarProps {
  activeView: ViewId
  onShow: (destination: Destination) => void
  onCreate: (kind: 'notes' | 'phrases') => void
}

export function Sidebar({ activeView, onShow, onCreate }: SidebarProps) {
  const { t } = useI18n()
  // A plain function that returns an element, not a component, which is why the key is set inside.
  // The shortcut is only announced to assistive technology here; the button doesn't handle those
  // keys.
  const entry = ({ id, label, icon: Icon, code }: (typeof VIEWS)[number], shortcut?: string) => (
    <PlainButton
      key={id}
      className="sidebar__entry"
      aria-current={id === activeView ? 'page' : undefined}
      aria-keyshortcuts={shortcut}
      onClick={() => onShow({ view: id })}
      onPointerEnter={code.prefetch}
      onFocus={code.prefetch}
    >
      <Icon aria-hidden />
      {t(label)}
    </PlainButton>
  )

  return (
    <nav className="sidebar" aria-label={t('导航')}>
      <AccountButton onClick={() => onShow({ view: 'settings', settingsTab: 'account' })} />
      <CreateMenu onCreate={onCreate} />
      <div className="sidebar__list">{VIEWS.filter(view => view !== SETTINGS).map(view => entry(view))}</div>
      {entry(SETTINGS, IS_MAC ? 'Meta+,' : 'Control+,')}
    </nav>
  )
}

function AccountButton({ onClick }: { onClick: () => void }) {
  const { t } = useI18n()
  const { email, profile } = useSnapshot(snapshot => snapshot.auth)
  // Remembers the address that failed and not just the failure, so a new avatar is tried even
  // after the old one couldn't be loaded.
  const [brokenUrl, setBrokenUrl] = useState<string | null>(null)
  // `||` also skips an empty display name. The button shows the first character in upper case, so
  // " mia" gives "M", and "U" stands in if there is no name at all. Spreading the string keeps an
  // emoji whole, where an index would cut it in half.
  const name = profile?.displayName || email || ''
  const avatarUrl = profile?.avatarUrl
  return (
    <Tooltip content={name ? `${name} · ${t('账号')}` : t('账号')} side="right">
      <PlainButton
        className="sidebar__account"
        aria-label={t('账号')}
        onClick={onClick}
        onPointerEnter={() => prefetchView('settings')}
      >
        {avatarUrl && avatarUrl !== brokenUrl ? (
          <img src={avatarUrl} alt="" onError={() => setBrokenUrl(avatarUrl)} />
        ) : (
          ([...name.trim()][0] ?? 'U').toUpperCase()
        )}
      </PlainButton>
    </Tooltip>
  )
}

function CreateMenu({ onCreate }: Pick<SidebarProps, 'onCreate'>) {
  const { t } = useI18n()
  const menu = useContextMenu()
  // Either item may be chosen from the menu, so the code of both views is fetched.
  const prefetch = () => {
    prefetchView('notes')
    prefetchView('phrases')
  }
  // Built on each render and handed over on the click, so the labels are in the language of the
  // latest render.
  const items = [
    { label: t('新建笔记'), onClick: () => onCreate('notes') },
    { label: t('新建常用语'), onClick: () => onCreate('phrases') },
  ]
  return (
    <>
      <Tooltip content={t('新建')} side="right">
        <PlainButton
          className="sidebar__plus"
          aria-label={t('新建')}
          aria-haspopup="menu"
          onClick={event => menu.openBeside(event.currentTarget, items)}
          onPointerEnter={prefetch}
          onFocus={prefetch}
        >
          <Plus aria-hidden />
        </PlainButton>
      </Tooltip>
      <ContextMenu state={menu.state} onClose={menu.close} />
    </>
  )
}
