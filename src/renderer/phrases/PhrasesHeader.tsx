/*
 * Draws the title and the buttons of the phrases screen. Adding phrases, one or several, opens the
 * editor through the store, while synchronising and importing run through `actions`. The remaining
 * commands are gathered in a menu whose entries are built from the current state and handed over
 * at the click.
 */
import { Ellipsis, Plus, RefreshCw } from 'lucide-react'
import { useI18n } from '../base/i18n'
import { Button } from '../widgets/Button'
import { IconButton } from '../widgets/IconButton'
import { IS_MAC } from '../widgets/platform'
import type { ContextMenuEntry } from '../widgets/useContextMenu'
import type { EditorMode, PhrasesPageState, PhrasesPageStore } from './phrases-page-state'
import type { SyncStatusView } from './sync-status'
import type { PhrasesActions } from './usePhrasesActions'

interface PhrasesHeaderProps {
  /**
   * A `selection` that isn't null means that selection mode is on, even with nothing selected.
   */
  state: Pick<PhrasesPageState, 'selection' | 'running'>
  store: PhrasesPageStore
  actions: Pick<PhrasesActions, 'sync' | 'importSystem'>
  syncStatus: SyncStatusView
  onOpenMenu: (button: Element, items: ContextMenuEntry[]) => void
}

export function PhrasesHeader({ state, store, actions, syncStatus, onOpenMenu }: PhrasesHeaderProps) {
  const { t } = useI18n()
  const isSyncing = syncStatus.phase === 'syncing'
  // A null `editing` makes the editor start a new phrase; the list passes the phrase to be changed
  // instead.
  const openEditor = (mode: EditorMode) =>
    store.send({ type: 'open_dialog', dialog: { phase: 'editor', mode, editing: null } })

  // Disabled while an import is running, so that a second one can't be started from here. The
  // entry appears only on macOS.
  const importItem = {
    label: t(state.running.systemImport ? '正在导入…' : '导入系统文本替换'),
    disabled: Boolean(state.running.systemImport),
    onClick: actions.importSystem,
  }
  // The first entry switches selection mode on or off with the same action, so only its label
  // depends on the state. Synchronising is blocked under the same condition as on the header's own
  // button.
  const moreItems = [
    {
      label: t(state.selection ? '退出多选' : '批量管理'),
      onClick: () => void store.send({ type: 'toggle_select_mode' }),
    },
    ...(IS_MAC ? [importItem] : []),
    { label: t('立即同步'), disabled: isSyncing, onClick: actions.sync },
  ]

  return (
    <header className="list-screen__header">
      <h1>{t('常用语')}</h1>
      <p>{t('保存常用内容，输入几个字母就能找到。')}</p>
      <IconButton
        label={t(isSyncing ? '正在同步…' : '立即同步')}
        aria-label={t('立即同步')}
        disabled={isSyncing}
        onClick={actions.sync}
      >
        <RefreshCw className={isSyncing ? 'spinner' : undefined} />
      </IconButton>
      <Button variant="ghost" onClick={() => openEditor('batch')}>
        {t('批量添加')}
      </Button>
      <Button variant="primary" onClick={() => openEditor('single')}>
        <Plus aria-hidden />
        {t('新建常用语')}
      </Button>
      <IconButton
        label={t('更多操作')}
        aria-haspopup="menu"
        onClick={event => onOpenMenu(event.currentTarget, moreItems)}
      >
        <Ellipsis />
      </IconButton>
    </header>
  )
}
