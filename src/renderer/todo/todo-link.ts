import type { DesktopApi } from '#shared/desktop-api'
import type { HelpDoCommand, HelpDoCommandResult } from '#shared/todo/records'
import type { HelpDoPageStore } from './page-state'

/** Methods of the main process for to-dos. They are missing when it doesn't offer to-dos. */
export type TodoApi = Partial<Pick<DesktopApi, 'helpDoState' | 'helpDoCommand' | 'onHelpDoChanged'>>

/** Sends the requests of one user's to-do page. Answers that arrive after it was hidden are ignored. */
export class TodoLink {
  readonly #api: TodoApi
  readonly #email: string
  readonly #store: HelpDoPageStore
  /**
   * A new object each time the page is shown, so that answers to requests from an earlier time can be
   * ignored; `null` while the page is hidden. `reads` counts how often the to-dos were read, so that only the
   * answer to the latest read is used.
   */
  #attachment: { reads: number } | null = null

  constructor(api: TodoApi, email: string, store: HelpDoPageStore) {
    this.#api = api
    this.#email = email
    this.#store = store
  }

  attach = (): (() => void) => {
    this.#attachment = { reads: 0 }
    const unsubscribe = this.#api.onHelpDoChanged?.(() => void this.#load())
    void this.#load()
    void this.sync()
    return () => {
      this.#attachment = null
      unsubscribe?.()
      this.#store.send({ type: 'detach' })
    }
  }

  sync = async (): Promise<void> => {
    const attachment = this.#attachment
    if (!attachment || !this.#api.helpDoCommand || !this.#store.send({ type: 'refresh' })) return
    try {
      await this.#api.helpDoCommand(this.#email, { kind: 'sync' })
      if (attachment === this.#attachment) await this.#load()
    } catch (error) {
      console.error('[nuv-renderer] to-dos could not be synchronised', error)
      if (attachment === this.#attachment) this.#store.send({ type: 'load_failed' })
    }
    if (attachment === this.#attachment) this.#store.send({ type: 'refreshed' })
  }

  /** Runs a command. Resolves when the page shows the result, to `null` if it was hidden meanwhile. */
  run = async (command: HelpDoCommand): Promise<HelpDoCommandResult | null> => {
    const attachment = this.#attachment
    const result = await this.#answer(command)
    if (attachment === this.#attachment) await this.#load()
    return attachment && attachment === this.#attachment ? result : null
  }

  async #answer(command: HelpDoCommand): Promise<HelpDoCommandResult> {
    try {
      const result = await this.#api.helpDoCommand?.(this.#email, command)
      if (result) return result
    } catch (error) {
      console.error('[nuv-renderer] to-dos could not be changed', error)
    }
    return { ok: false, reason: 'failed' }
  }

  async #load(): Promise<void> {
    const attachment = this.#attachment
    if (!attachment || !this.#api.helpDoState) return
    const read = ++attachment.reads
    const isLatest = () => attachment === this.#attachment && read === attachment.reads
    try {
      const data = await this.#api.helpDoState(this.#email)
      if (isLatest()) this.#store.send({ type: 'loaded', data })
    } catch (error) {
      console.error('[nuv-renderer] to-dos could not be read', error)
      if (isLatest()) this.#store.send({ type: 'load_failed' })
    }
  }
}
