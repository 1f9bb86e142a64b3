import { Tabs } from 'radix-ui'
import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { useI18n } from '../base/i18n'
import { useReducerStore } from '../base/useReducerStore'
import { formatTodoDateHeading } from './due-label'
import {
  createHelpDoPageState,
  helpDoPageReducer,
  helpDoSyncBadge,
  pageDataOf,
  type TodoTab,
} from './page-state'
import { TodoComposer } from './TodoComposer'
import { TodoConflicts } from './TodoConflicts'
import { TodoDetailPane } from './TodoDetailPane'
import { TodoList } from './TodoList'
import { TodoSyncPill } from './TodoSyncPill'
import { TodoTabs } from './TodoTabs'
import type { TodoApi } from './todo-link'
import { buildTodoSections } from './todo-sections'
import { useTodoActions } from './useTodoActions'
import '../widgets/list-screen.css'
import './HelpDoView.css'

/** What another part of the window asks this page to open: the composer, or the details of a to-do. */
export type TodoOpenRequest = { kind: 'none' | 'compose' } | { kind: 'detail'; id: string }

interface HelpDoViewProps {
  api: TodoApi
  /** E-mail address of the user whose to-dos are shown. */
  email: string
  opened: TodoOpenRequest
  /** Called when the page has opened the composer or the details that were asked for. */
  onOpened: (request: TodoOpenRequest) => void
}

/** The to-do page. The user types sentences, from which to-dos are made. */
export function HelpDoView(props: HelpDoViewProps) {
  // The key gives each user a page of their own, so that nothing of the previous user is shown.
  return <TodoPage key={props.email} {...props} />
}

function TodoPage({ api, email, opened, onOpened }: HelpDoViewProps) {
  const { t, dateLocale } = useI18n()
  const [state, store] = useReducerStore(createHelpDoPageState, helpDoPageReducer)
  const actions = useTodoActions(api, email, store)
  const now = useNow()
  const composerField = useRef<HTMLInputElement>(null)
  const { page, tab, pane, composer } = state
  const data = pageDataOf(page)
  // Until the to-dos have been read once, the page says that they are loading, not that there are none.
  const phase = data ? page.phase : 'loading'
  const { counts, sections } = useMemo(
    () => buildTodoSections(data?.todos ?? [], tab, phase),
    [data, tab, phase],
  )
  const shownTodo = pane.phase === 'detail' && data?.todos.find(({ id }) => id === pane.id)
  const selectTab = (next: TodoTab) => void store.send({ type: 'select_tab', tab: next })

  const carryOut = useEffectEvent((request: TodoOpenRequest) => {
    if (request.kind === 'none') return
    selectTab('all')
    if (request.kind === 'detail') store.send({ type: 'open_detail', id: request.id })
    else composerField.current!.focus()
    onOpened(request)
  })
  useEffect(() => carryOut(opened), [opened])

  return (
    <section className="todo" aria-label={t('待办')}>
      <Tabs.Root asChild value={tab} onValueChange={next => selectTab(next as TodoTab)}>
        <div className="todo__main list-screen">
          <header className="list-screen__header">
            <h1>{t('待办')}</h1>
            <p>{formatTodoDateHeading(new Date(now), dateLocale)}</p>
            <TodoSyncPill badge={helpDoSyncBadge(page, state.refresh)} onSync={actions.sync} />
          </header>
          <TodoComposer
            field={composerField}
            composer={composer}
            onInput={text => store.send({ type: 'input', text })}
            onSubmit={actions.submit}
          />
          {data && data.conflicts.length > 0 && (
            <TodoConflicts conflicts={data.conflicts} onResolve={actions.resolve} />
          )}
          <TodoTabs tab={tab} counts={counts} onSelect={selectTab} />
          <TodoList
            key={tab}
            {...{ tab, sections, now, store, actions }}
            shownId={shownTodo ? shownTodo.id : null}
            disclosures={state.disclosures}
            mutatingIds={state.mutatingIds}
          />
        </div>
      </Tabs.Root>
      {shownTodo && (
        <TodoDetailPane
          key={shownTodo.id}
          todo={shownTodo}
          close={() => store.send({ type: 'close_detail', pane })}
          run={actions.run}
        />
      )}
    </section>
  )
}

const MINUTE_MS = 60_000

/** Returns the current time, updated every minute. */
function useNow(): number {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    const update = () => setNow(Date.now())
    update()
    const timer = setInterval(update, MINUTE_MS)
    return () => clearInterval(timer)
  }, [])
  return now
}
