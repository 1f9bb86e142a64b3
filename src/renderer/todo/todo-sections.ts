/*
 * Splits the to-dos by state, sorts both halves and derives the counts from them, then picks what
 * the chosen tab shows. The counts cover both halves whatever the tab, so tab labels can use them
 * even when the tab itself is empty.
 */
import type { LocalTodo } from '#shared/todo/records'
import type { TodoPageData, TodoTab } from './page-state'

export type EmptyReason = 'loading' | 'empty_all' | 'empty_active' | 'empty_done'

export interface TodoSections {
  counts: Record<TodoTab, number>
  sections:
    | { kind: 'empty'; reason: EmptyReason }
    | { kind: 'all'; active: LocalTodo[]; done: LocalTodo[] }
    | { kind: 'active' | 'done'; items: LocalTodo[] }
}

/** Returns the to-dos of a tab: open ones sorted by their reminders, completed ones with the latest first. */
export function buildTodoSections(
  todos: readonly LocalTodo[],
  tab: TodoTab,
  pagePhase: TodoPageData['phase'],
): TodoSections {
  // `filter` makes a new array, so sorting in place leaves the caller's list as it was.
  const active = todos.filter(({ state }) => state === 'open').sort(byReminder)
  const done = todos.filter(({ state }) => state === 'done').sort(byLatestChange)
  const counts = { all: active.length + done.length, active: active.length, done: done.length }
  if (counts[tab] === 0) {
    // 'loading' is given only when there are no to-dos at all. With three completed ones, the
    // 'active' tab says 'empty_active' even during loading.
    const isLoading = pagePhase === 'loading' && counts.all === 0
    return { counts, sections: { kind: 'empty', reason: isLoading ? 'loading' : `empty_${tab}` } }
  }
  if (tab === 'all') return { counts, sections: { kind: 'all', active, done } }
  return { counts, sections: { kind: tab, items: tab === 'active' ? active : done } }
}

function byReminder(a: LocalTodo, b: LocalTodo): number {
  if (a.remind_at === null || b.remind_at === null) {
    // If only `a` lacks a reminder this is 1 - 0 = 1, which puts `a` after `b`. If both lack one
    // it is 0, and the creation time decides.
    const withReminderFirst = Number(a.remind_at === null) - Number(b.remind_at === null)
    return withReminderFirst || byCreation(a, b)
  }
  // Comparing the strings gives the order in time only while all timestamps share one format and
  // time zone.
  return a.remind_at.localeCompare(b.remind_at) || byCreation(a, b)
}

/**
 * Newest first. The id settles equal times, so the result doesn't depend on the input order.
 */
const byCreation = (a: LocalTodo, b: LocalTodo) =>
  b.created_at.localeCompare(a.created_at) || a.id.localeCompare(b.id)

const byLatestChange = (a: LocalTodo, b: LocalTodo) =>
  b.updated_at.localeCompare(a.updated_at) || a.id.localeCompare(b.id)
