/*
 * Renders the sections already built for the selected tab, either as rows or as an empty state
 * with its reason. One count limits how many rows exist across both sections, and reaching the end
 * of the list raises it. The rows get the page's store and actions, so opening, folding and
 * completing bypass this component.
 */
import { CircleCheckBig, ListTodo } from 'lucide-react'
import { Tabs } from 'radix-ui'
import { useId, useState } from 'react'
import type { LocalTodo } from '#shared/todo/records'
import { useI18n } from '../base/i18n'
import { ListEnd } from '../widgets/ListEnd'
import { Spinner } from '../widgets/Spinner'
import { disclosureOf, type HelpDoPageState, type HelpDoPageStore, type TodoTab } from './page-state'
import { TodoRow } from './TodoRow'
import type { EmptyReason, TodoSections } from './todo-sections'
import type { TodoActions } from './useTodoActions'

/**
 * Number of to-dos that are rendered at first, and added when the user scrolls to the end. Completed ones
 * stay in the list for years.
 */
const PAGE_SIZE = 60

interface TodoListProps {
  tab: TodoTab
  sections: TodoSections['sections']
  now: number
  /** Id of the to-do whose details are open. */
  shownId: string | null
  disclosures: HelpDoPageState['disclosures']
  mutatingIds: HelpDoPageState['mutatingIds']
  store: HelpDoPageStore
  actions: Pick<TodoActions, 'update'>
}

/** Lists the to-dos of the selected tab. */
export function TodoList(props: TodoListProps) {
  const { tab, sections, now, shownId, disclosures, mutatingIds, store, actions } = props
  const { t } = useI18n()
  const doneHeading = useId()
  // Starts again at one page for each tab, because the page gives the list the tab as its key.
  const [visibleCount, setVisibleCount] = useState(PAGE_SIZE)
  const rows = (todos: LocalTodo[]) => (
    <ul>
      {todos.map(todo => (
        <TodoRow
          key={todo.id}
          {...{ todo, now, store, actions }}
          isSelected={todo.id === shownId}
          isMutating={mutatingIds.has(todo.id)}
          disclosure={disclosureOf(disclosures, todo.id, 'expanded')}
        />
      ))}
    </ul>
  )
  if (sections.kind === 'empty') {
    return (
      <Tabs.Content value={tab} className="list-screen__body">
        <TodoEmptyState reason={sections.reason} />
      </Tabs.Content>
    )
  }
  // Only the "all" tab has two sections. The others put their items first and leave done empty, so
  // no "completed" heading appears.
  const [first, done] = sections.kind === 'all' ? [sections.active, sections.done] : [sections.items, []]
  // Completed to-dos get what the first section leaves over: with 50 active and 30 done, a count
  // of 60 shows 50 and 10. With 70 active the difference is -10, and without the lower bound of 0
  // slice would return all but the last ten.
  const visibleDone = done.slice(0, Math.max(0, visibleCount - first.length))
  return (
    <Tabs.Content value={tab} className="list-screen__body">
      <div className="list-screen__rows">
        {rows(first.slice(0, visibleCount))}
        {visibleDone.length > 0 && (
          <section aria-labelledby={doneHeading}>
            <h2 id={doneHeading}>{t('已完成')}</h2>
            {rows(visibleDone)}
          </section>
        )}
        {visibleCount < first.length + done.length && (
          <ListEnd onReached={() => setVisibleCount(count => count + PAGE_SIZE)}>{t('加载更多…')}</ListEnd>
        )}
      </div>
    </Tabs.Content>
  )
}

/**
 * The texts are message keys, which t translates when they are shown.
 */
const EMPTY_HEADINGS: Record<EmptyReason, string> = {
  loading: '正在同步待办…',
  empty_all: '待办清单是空的',
  empty_active: '没有进行中的待办',
  empty_done: '还没有完成的待办',
}

function TodoEmptyState({ reason }: { reason: EmptyReason }) {
  const { t } = useI18n()
  return (
    <div className="list-screen__empty">
      {reason === 'loading' ? (
        <Spinner />
      ) : reason === 'empty_done' ? (
        <CircleCheckBig aria-hidden />
      ) : (
        <ListTodo aria-hidden />
      )}
      <h2>{t(EMPTY_HEADINGS[reason])}</h2>
    </div>
  )
}
