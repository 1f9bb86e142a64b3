/*
 * Shows the names imported from the contacts, either as a short row of chips or as a searchable
 * list from which names can be removed. Whether it is expanded, the search text and the progress
 * of clearing all live in the view store and arrive as `panel`; `null` means collapsed. Changes to
 * the view are sent to the store, while changes to the contacts themselves go through `actions`.
 * Switching between the two views also moves the focus, since the pressed button vanishes.
 */
import { ChevronDown, ChevronUp, RefreshCw, X } from 'lucide-react'
import { useRef } from 'react'
import { flushSync } from 'react-dom'
import { useI18n } from '../base/i18n'
import { formatTimeOfDay } from '../base/time-labels'
import { Button, PlainButton } from '../widgets/Button'
import { IconButton } from '../widgets/IconButton'
import { IS_MAC } from '../widgets/platform'
import { SearchField } from '../widgets/SearchField'
import { Spinner } from '../widgets/Spinner'
import { Switch } from '../widgets/Switch'
import { useRowNavigation } from '../widgets/useRowNavigation'
import type { DictionaryActions } from './dictionary-actions'
import { findContactNames, type ImportedContacts } from './dictionary-list'
import type { ContactsPanel, DictionaryViewStore } from './dictionary-view-state'
import './ContactsNamesPanel.css'

/**
 * How many chips the collapsed panel shows before it adds the total.
 */
const NAMES_AT_A_GLANCE = 5

interface ContactsNamesPanelProps {
  contacts: ImportedContacts
  /** State of the expanded panel; `null` while the panel is collapsed and shows only a few names. */
  panel: ContactsPanel | null
  isImporting: boolean
  store: DictionaryViewStore
  actions: Pick<
    DictionaryActions,
    'importContacts' | 'clearContacts' | 'removeContactName' | 'toggleContacts'
  >
}

/** The panel with the names that were imported from the system's contacts. */
export function ContactsNamesPanel(props: ContactsNamesPanelProps) {
  const { contacts, panel, store, actions } = props
  const { names, enabled, importedAt } = contacts
  const { t } = useI18n()
  const section = useRef<HTMLElement>(null)
  // Expands or collapses the panel. The pressed button disappears: focus the element that has replaced it.
  const turnTo = (type: 'contacts.expand' | 'contacts.collapse', next: string) => {
    // `flushSync` makes React commit the new view before the next lines run. Without it the
    // element to focus might not exist yet, and the query would give `null`.
    flushSync(() => store.send({ type }))
    section.current!.scrollIntoView()
    // `next` is a CSS selector that must match something in the view just opened: the search field
    // when expanding, the row of chips when collapsing. Renaming that class or changing the
    // field's type breaks the focus here.
    section.current!.querySelector<HTMLElement>(next)!.focus()
  }
  // Without an import time this stays falsy, and the header leaves out the part about the last
  // update.
  const time = importedAt && formatTimeOfDay(importedAt.getTime())
  // The count after the chips is the total, not the remainder: with 8 names there are 5 chips and
  // the number 8. With 5 names or fewer it is left out. Names serve as React keys, so they are
  // expected to be unique.
  return (
    <section ref={section} className="contacts-names" aria-label={t('通讯录姓名')}>
      <header className="contacts-names__header">
        <h2>{t('通讯录姓名')}</h2>
        <p>
          {t('已导入 {{count}} 个联系人', { count: names.length })}
          {time && ` · ${t('上次更新于 {{time}}', { time })}`}
        </p>
        <Switch checked={enabled} ariaLabel={t('启用')} onChange={actions.toggleContacts} />
      </header>
      {panel ? (
        <AllNames
          {...props}
          panel={panel}
          onCollapse={() => turnTo('contacts.collapse', '.contacts-names__glance')}
        />
      ) : (
        <PlainButton
          className="contacts-names__glance"
          aria-label={t('管理通讯录')}
          onClick={() => turnTo('contacts.expand', '[type=search]')}
        >
          {names.slice(0, NAMES_AT_A_GLANCE).map(name => (
            <span key={name} className="contacts-names__chip">
              {name}
            </span>
          ))}
          {names.length > NAMES_AT_A_GLANCE && <span>{t('等 {{count}} 人', { count: names.length })}</span>}
          <span className="contacts-names__manage">
            {t('管理名单')}
            <ChevronDown aria-hidden />
          </span>
        </PlainButton>
      )}
    </section>
  )
}

/**
 * Narrows `panel` to the expanded case, so the components below need no check for `null`.
 */
interface OpenPanelProps extends ContactsNamesPanelProps {
  panel: ContactsPanel
}

/**
 * The expanded view. It keeps no state of its own for the search: each change goes to the store
 * and comes back as `panel.search`.
 */
function AllNames(props: OpenPanelProps & { onCollapse: () => void }) {
  const { contacts, panel, isImporting, store, actions, onCollapse } = props
  const { t } = useI18n()
  // `shown` may be only part of the matches; `hiddenCount` is the number left out, which the line
  // under the list reports.
  const { shown, hiddenCount } = findContactNames(contacts.names, panel.search)
  // `focusCurrent` links the search field with the list: the field calls it when the user moves on
  // from the field into the names.
  const { listProps, focusCurrent } = useRowNavigation<HTMLUListElement>()
  // An empty result has two texts. A search with visible characters says that nothing matches; a
  // blank one, even with spaces in it, says that there are no contacts. Importing again is offered
  // only on a Mac.
  return (
    <div className="contacts-names__all">
      <div className="contacts-names__toolbar">
        <SearchField
          query={panel.search}
          placeholder={t('搜索某人以移出词库...')}
          onChange={query => store.send({ type: 'contacts.search', query })}
          onEnterList={focusCurrent}
        />
        {IS_MAC && (
          <IconButton label={t('重新导入')} disabled={isImporting} onClick={actions.importContacts}>
            {isImporting ? <Spinner /> : <RefreshCw />}
          </IconButton>
        )}
        <ClearButtons {...{ panel, store, actions }} />
        <Button size="sm" variant="ghost" onClick={onCollapse}>
          {t('收起')}
          <ChevronUp aria-hidden />
        </Button>
      </div>
      {shown.length === 0 && (
        <p className="contacts-names__rest">{t(panel.search.trim() ? '无匹配结果' : '通讯录为空')}</p>
      )}
      <ul {...listProps}>
        {shown.map(name => (
          <li key={name} className="contacts-names__chip">
            {name}
            <PlainButton
              aria-label={t('删除 {{name}}', { name })}
              onClick={() => actions.removeContactName(name)}
            >
              <X aria-hidden />
            </PlainButton>
          </li>
        ))}
      </ul>
      {hiddenCount > 0 && (
        <p className="contacts-names__rest">{t('还有 {{count}} 个姓名未展示...', { count: hiddenCount })}</p>
      )}
    </div>
  )
}

/**
 * Clearing takes two presses of the same button. While `clear` is "idle" it is a quiet button; at
 * "confirming" it turns red and a cancel button appears; at "clearing" it stays red but disabled,
 * and cancelling is no longer offered. Both presses call `clearContacts`, so this component does
 * not itself tell the first from the second.
 */
function ClearButtons({ panel, store, actions }: Pick<OpenPanelProps, 'panel' | 'store' | 'actions'>) {
  const { t } = useI18n()
  const isAsked = panel.clear !== 'idle'
  return (
    <>
      <Button
        size="sm"
        variant={isAsked ? 'danger' : 'ghost'}
        disabled={panel.clear === 'clearing'}
        onClick={actions.clearContacts}
      >
        {t(isAsked ? '确认清空' : '清空')}
      </Button>
      {panel.clear === 'confirming' && (
        <Button size="sm" variant="ghost" onClick={() => store.send({ type: 'contactsClear.cancel' })}>
          {t('取消')}
        </Button>
      )}
    </>
  )
}
