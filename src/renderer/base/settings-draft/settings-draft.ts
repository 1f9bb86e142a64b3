import { Mutex } from 'async-mutex'
import type { DesktopApi } from '#shared/desktop-api'
import { mergeSettings } from '#shared/settings/merge'
import type { UserSettings } from '#shared/settings/schema'
import { deepEqual } from '#shared/snapshot/deep-equal'
import type { AppSnapshot } from '#shared/snapshot/records'

export type SettingsChange = UserSettings | ((draft: UserSettings) => UserSettings)

const SAVE_DELAY_MS = 600
const RETRY_DELAY_MS = 5000

/**
 * The settings as the user sees and edits them. Edits are saved a moment after the last one. Changes made
 * elsewhere meanwhile are taken over, except for settings that the user has edited here.
 */
export class SettingsDraft {
  readonly #save: DesktopApi['saveSettings']
  readonly #listeners = new Set<() => void>()
  readonly #failureListeners = new Set<() => void>()
  // One save at a time, because each builds on the response to the previous one.
  readonly #saving = new Mutex()
  #timer: ReturnType<typeof setTimeout> | undefined
  #demoRevision = -1
  #draft: UserSettings | null = null
  /** The stored settings, as far as this page knows. */
  #stored: UserSettings | null = null
  /** The settings that will be stored if the running save succeeds. */
  #expected: UserSettings | null = null

  constructor(save: DesktopApi['saveSettings']) {
    this.#save = save
  }

  /** The settings with the user's unsaved edits. `null` until the first snapshot. */
  read = (): UserSettings | null => this.#draft

  subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  /**
   * Calls the listener when an automatic save or `editAndSave` has failed; the caller of `flush` gets the
   * error itself. Changes made by `edit` stay in the draft.
   */
  onSaveFailed(listener: () => void): () => void {
    this.#failureListeners.add(listener)
    return () => void this.#failureListeners.delete(listener)
  }

  /**
   * Merges the settings of a new snapshot into the draft. Returns false for a snapshot from before demo mode
   * was last switched on or off, which must not be shown.
   */
  applySnapshot = ({
    settings,
    demoMode: { revision },
  }: Pick<AppSnapshot, 'settings' | 'demoMode'>): boolean => {
    if (revision < this.#demoRevision) return false
    if (revision > this.#demoRevision) {
      // Demo mode has settings of its own, so unsaved changes to the previous ones are dropped.
      clearTimeout(this.#timer)
      this.#demoRevision = revision
      this.#expected = settings
      this.#set(settings)
    } else if (!deepEqual(settings, this.#stored)) {
      const expected = mergeSettings(this.#expected!, this.#stored!, settings)
      const draft = mergeSettings(this.#draft!, this.#expected!, expected)
      this.#expected = expected
      this.#set(draft)
    }
    this.#stored = settings
    return true
  }

  edit = (change: SettingsChange): void => {
    if (!this.#draft) return
    this.#set(typeof change === 'function' ? change(this.#draft) : change)
    this.#saveAfter(SAVE_DELAY_MS)
  }

  /**
   * Makes a change that has to work at once, such as another hotkey. Resolves when the change is stored or,
   * after a failure, reverted. The user is told of the failure as of any other.
   */
  editAndSave = async (change: SettingsChange): Promise<void> => {
    const before = this.#draft
    this.edit(change)
    const edited = this.#draft
    if (!before || !edited) return
    clearTimeout(this.#timer)
    const revision = this.#demoRevision
    await this.#saving.runExclusive(async () => {
      try {
        await this.#saveDraft()
      } catch (error) {
        if (this.#demoRevision === revision) this.#set(mergeSettings(this.#draft!, edited, before))
        this.#tellFailure(error)
        // Saves the user's other edits, which are still pending.
        this.#saveAfter(SAVE_DELAY_MS)
      }
    })
  }

  /** Saves pending changes immediately. */
  flush = async (): Promise<void> => {
    clearTimeout(this.#timer)
    await this.#saving.runExclusive(() => this.#saveDraft())
  }

  #saveAfter(delay: number): void {
    clearTimeout(this.#timer)
    const timer = setTimeout(async () => {
      try {
        await this.flush()
      } catch (error) {
        this.#tellFailure(error)
        const wasChanged = this.#timer !== timer
        if (delay !== RETRY_DELAY_MS && !wasChanged) this.#saveAfter(RETRY_DELAY_MS)
      }
    }, delay)
    this.#timer = timer
  }

  #tellFailure(error: unknown): void {
    console.error('[nuv-renderer] settings could not be saved', error)
    for (const listener of this.#failureListeners) listener()
  }

  async #saveDraft(): Promise<void> {
    const [draft, stored, revision] = [this.#draft, this.#stored, this.#demoRevision]
    if (!draft || !stored || deepEqual(draft, stored)) return
    this.#expected = draft
    try {
      const { settings, demoMode } = await this.#save(draft, stored, revision)
      if (demoMode.revision !== revision || this.#demoRevision !== revision) return
      const merged = mergeSettings(this.#draft!, this.#expected, settings)
      this.#stored = settings
      this.#set(merged)
    } finally {
      if (this.#demoRevision === revision) this.#expected = this.#stored
    }
  }

  #set(draft: UserSettings): void {
    if (draft === this.#draft) return
    this.#draft = draft
    for (const listener of this.#listeners) listener()
  }
}
