/*
 * Lists the conversations that `agent` holds and lets the user search, open, rename and delete
 * them. The panel keeps no copy of the list: it asks for a refresh when mounted, filters what it
 * is given on each render, and passes changes back through the functions of `agent`. Its own state
 * is the search text, the id of the row being renamed and the id waiting for a confirmed deletion.
 * The context menu of a row sets one of these ids, and the title form or the dialog then completes
 * the action.
 */
import { PanelLeftClose, Pencil, SquarePen, Trash2 } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { AgentConversationSummary } from '#shared/agent/records'
import { useI18n } from '../../base/i18n'
import { formatDay } from '../../base/time-labels'
import { ConfirmDialog } from '../../widgets/ConfirmDialog'
import { ContextMenu } from '../../widgets/ContextMenu'
import { IconButton } from '../../widgets/IconButton'
import {
  PageSidebarCard,
  PageSidebarControls,
  PageSidebarHeader,
  PageSidebarList,
  PageSidebarSearch,
} from '../../widgets/PageSidebar'
import { IS_MAC } from '../../widgets/platform'
import { type ContextMenuEntry, useContextMenu } from '../../widgets/useContextMenu'
import type { AgentConversationController } from '../conversation/controller'
import { ConversationTitleForm } from './ConversationTitleForm'
import './AgentHistoryPanel.css'

export interface AgentHistoryPanelProps {
  agent: Pick<
    AgentConversationController,
    | 'conversations'
    | 'activeConversationId'
    | 'refreshConversations'
    | 'renameConversation'
    | 'removeConversation'
  >
  onOpen: (conversationId: string) => void
  /** Starts a new conversation. The panel shows the shortcut, but the parent has to listen for its keys. */
  onNew: () => void
  onToggleHistory?: () => void
}

/** The list of all conversations with the agent, to be shown inside a `PageSidebar`. */
export function AgentHistoryPanel({ agent, onOpen, onNew, onToggleHistory }: AgentHistoryPanelProps) {
  const { conversations, activeConversationId, refreshConversations } = agent
  const { t, dateLocale } = useI18n()
  const [search, setSearch] = useState('')
  const [renamedId, setRenamedId] = useState<string | null>(null)
  // The function is handed over on its own and called without `agent`, so it can't rely on `this`.
  const deletion = useDeletion(agent.removeConversation)
  const menu = useContextMenu()
  // Runs again when the function's identity changes, so `refreshConversations` has to stay the
  // same between renders. Depending on `agent` instead would reload the list after each change of
  // its state.
  useEffect(() => void refreshConversations(), [refreshConversations])

  // A blank search becomes an empty text, which each title includes, so the whole list stays. '
  // Plan ' becomes 'plan' and finds 'Weekly PLAN'.
  const query = search.trim().toLocaleLowerCase()
  const found = conversations.filter(({ title }) => title.toLocaleLowerCase().includes(query))
  const menuOf = (conversation: AgentConversationSummary): ContextMenuEntry[] => [
    { label: t('重命名'), icon: <Pencil />, onClick: () => setRenamedId(conversation.id) },
    { kind: 'separator' },
    { label: t('删除'), icon: <Trash2 />, danger: true, onClick: () => deletion.ask(conversation.id) },
  ]

  return (
    <>
      <PageSidebarHeader>
        Nuvra Agent Beta
        <span className="agent-history__tools">
          <IconButton
            label={t('新对话')}
            shortcut={[IS_MAC ? '⌘' : 'Ctrl', 'E']}
            aria-keyshortcuts={IS_MAC ? 'Meta+E' : 'Control+E'}
            onClick={onNew}
          >
            <SquarePen />
          </IconButton>
          {onToggleHistory && (
            <IconButton label={t('隐藏消息记录')} onClick={onToggleHistory}>
              <PanelLeftClose />
            </IconButton>
          )}
        </span>
      </PageSidebarHeader>
      <PageSidebarControls>
        <PageSidebarSearch
          value={search}
          placeholder={t('搜索对话…')}
          aria-label={t('搜索对话…')}
          onChange={event => setSearch(event.target.value)}
        />
      </PageSidebarControls>
      <PageSidebarList>
        {found.map(conversation => {
          const { id, title, updatedAt } = conversation
          const isActive = id === activeConversationId
          // The form takes the place of the row's content, and its card has no click handler, so
          // clicking into the field doesn't open the conversation. A search that hides the row
          // unmounts the form and drops the typed title, while `renamedId` stays set.
          if (id === renamedId) {
            return (
              <PageSidebarCard key={id} active={isActive}>
                <ConversationTitleForm
                  title={title}
                  onSave={newTitle => agent.renameConversation(id, newTitle)}
                  onClose={() => setRenamedId(null)}
                />
              </PageSidebarCard>
            )
          }
          return (
            <PageSidebarCard
              key={id}
              active={isActive}
              onClick={() => onOpen(id)}
              onContextMenu={event => menu.open(event, menuOf(conversation))}
            >
              <span className="agent-history__title" title={title}>
                {title || t('未命名对话')}
              </span>
              <time dateTime={updatedAt}>{shortDate(updatedAt, dateLocale)}</time>
            </PageSidebarCard>
          )
        })}
        {query && found.length === 0 && <p className="agent-history__nothing">{t('无匹配结果')}</p>}
      </PageSidebarList>
      <ContextMenu state={menu.state} onClose={menu.close} />
      <ConfirmDialog
        question={
          deletion.id === null
            ? null
            : { title: t('删除后不可恢复，确定删除这个对话吗？'), confirmLabel: t('删除') }
        }
        isSubmitting={deletion.isRunning}
        onConfirm={deletion.confirm}
        onCancel={deletion.cancel}
      />
    </>
  )
}

/** Deletes a conversation after a confirmation. That takes a moment, since it first stops a running turn. */
function useDeletion(remove: (id: string) => Promise<void>) {
  // Also decides whether the dialog gets a question: `null` means that there is nothing to
  // confirm.
  const [id, setId] = useState<string | null>(null)
  const [isRunning, setRunning] = useState(false)
  // `id!` relies on the dialog having a question only while `id` is set. The id is cleared after
  // `remove` has ended, so the question stays up meanwhile with `isRunning` true. `remove` has to
  // resolve even on failure, as the controller promises, since a rejection would skip the last two
  // steps.
  const confirm = async () => {
    setRunning(true)
    await remove(id!)
    setRunning(false)
    setId(null)
  }
  return { id, isRunning, ask: setId, cancel: () => setId(null), confirm: () => void confirm() }
}

function shortDate(time: string, locale: string): string {
  // An unreadable time gives NaN, which becomes an empty label instead of reaching `formatDay`.
  const moment = Date.parse(time)
  return Number.isNaN(moment) ? '' : formatDay(moment, locale, 'short')
}
