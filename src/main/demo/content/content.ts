/**
 * The samples of demo mode in one language. Both languages tell the same story, with equally many items of
 * each kind.
 */
export interface DemoContent {
  /** Name of the user in demo mode. It is also the first contact. */
  name: string
  folders: string[]
  notes: [title: string, markdown: string][]
  /** Names of the phrase groups, which have four phrases each. */
  groups: string[]
  phrases: string[]
  /** Terms in the personal dictionary. */
  terms: string[]
  contacts: string[]
  /** Texts of the dictations in the history, in the order of `DEMO_HISTORY_ACTIONS`. */
  history: [spoken: string, written: string][]
  todos: [title: string, notes: string][]
}
