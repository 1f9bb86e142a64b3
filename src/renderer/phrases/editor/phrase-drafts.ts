import type { PhraseEditorState } from './phrase-editor-state'

/** Without pin and group: a draft would undo a later change of those. */
type PhraseWords = Pick<PhraseEditorState, 'text' | 'shortcut'>

const STORAGE_KEY = 'phrase-drafts'

interface Draft {
  written: PhraseWords
  replaced: PhraseWords
}

/** As the storage has them. */
interface StoredDrafts {
  /** The address of the account. */
  owner: string
  drafts: [phraseId: string | null, draft: Draft][]
}

/**
 * Unsaved texts of the phrase editor, by the id of the edited phrase; null stands for a new phrase. The storage keeps them
 * when the application or the sign-in ends. The next account deletes them unread.
 */
export class PhraseDrafts {
  readonly #storage: Storage | null
  readonly #owner: string
  readonly #drafts: Map<string | null, Draft>

  /** Without a storage the drafts end with the page. */
  constructor(storage: Storage | null, email: string | null) {
    this.#storage = storage
    this.#owner = email?.toLowerCase() ?? ''
    const stored: StoredDrafts | null = JSON.parse(storage?.getItem(STORAGE_KEY) ?? 'null')
    const isOwn = stored?.owner === this.#owner
    this.#drafts = new Map(isOwn ? stored.drafts : [])
    if (!isOwn) storage?.removeItem(STORAGE_KEY)
  }

  /** Undefined when the phrase has been changed elsewhere since: the draft would overwrite that change. */
  find(phraseId: string | null, current: PhraseWords): PhraseWords | undefined {
    const draft = this.#drafts.get(phraseId)
    return draft && isSame(draft.replaced, current) ? draft.written : undefined
  }

  keep(phraseId: string | null, { text, shortcut }: PhraseWords, replaced: PhraseWords): void {
    const written = { text, shortcut }
    const isDraft = text.trim() !== '' && !isSame(written, replaced)
    if (isDraft) this.#drafts.set(phraseId, { written, replaced })
    if (isDraft || this.#drafts.delete(phraseId)) this.#store()
  }

  delete(phraseId: string | null): void {
    if (this.#drafts.delete(phraseId)) this.#store()
  }

  #store(): void {
    const stored: StoredDrafts = { owner: this.#owner, drafts: [...this.#drafts] }
    try {
      this.#storage?.setItem(STORAGE_KEY, JSON.stringify(stored))
    } catch (error) {
      // The browser refuses more than 5 million characters. Such a draft stays until the page ends.
      console.error('[nuv-renderer] the phrase drafts could not be stored', error)
    }
  }
}

function isSame(one: PhraseWords, other: PhraseWords): boolean {
  return one.text === other.text && one.shortcut === other.shortcut
}
