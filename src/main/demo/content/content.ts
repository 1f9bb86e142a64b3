/** The samples of one language. Both languages tell the same story, with equally many items of each kind. */
export interface DemoContent {
  /** Whose workspace it is; also the first of the contacts. */
  name: string
  folders: string[]
  notes: [title: string, markdown: string][]
  /** Groups of phrases, four in each. */
  groups: string[]
  phrases: string[]
  /** Of the personal dictionary. */
  terms: string[]
  contacts: string[]
  /** In the order of the actions that made them: see `DEMO_HISTORY_ACTIONS`. */
  history: [spoken: string, written: string][]
  todos: [title: string, notes: string][]
}
