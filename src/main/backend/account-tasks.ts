// Background tasks of features for the signed-in user. When the user signs out, a task must neither send
// requests in the name of the next user nor leave any data behind.
import { currentDemoRevision, isDemoModeActive } from '../base/demo-state'
import { withinTime } from '../base/within-time'
import type { AuthStore } from './auth-store'
import type { AuthorizedClient, AuthorizedRequest } from './authorized-client'

const REQUEST_TIMEOUT_MS = 30_000

interface TaskRequest extends Omit<AuthorizedRequest, 'account' | 'signal'> {
  timeoutMs?: number
}

export interface AccountTask {
  /** E-mail address of the user for whom the task runs. */
  account: string
  /**
   * True when the user has signed out, the application is quitting or demo mode has changed. Results of the
   * task must not be stored then.
   */
  isOver(): boolean
  /** Throws when the task is over. To be called after an `await`, before anything is stored. */
  throwIfOver(): void
  /**
   * Sends a request for the user of the task. Resolves when the whole response has arrived, and rejects when
   * the task is over by then.
   */
  request(path: string, request?: TaskRequest): Promise<Response>
}

export class AccountTasks {
  readonly #client: Pick<AuthorizedClient, 'request'>
  readonly #store: Pick<AuthStore, 'read'>
  #end = new AbortController()

  constructor({
    client,
    store,
  }: { client: Pick<AuthorizedClient, 'request'>; store: Pick<AuthStore, 'read'> }) {
    this.#client = client
    this.#store = store
  }

  /** Begins a task. Resolves to `null` when nobody is signed in, and in demo mode. */
  async begin(): Promise<AccountTask | null> {
    const { signal } = this.#end
    const demoRevision = currentDemoRevision()
    const isOver = () => signal.aborted || demoRevision !== currentDemoRevision()
    const { accessToken, refreshToken, email } = await this.#store.read()
    if (!accessToken || !refreshToken || !email || isDemoModeActive() || isOver()) return null
    const throwIfOver = () => {
      if (isOver()) throw new Error('the user has left')
    }
    return {
      account: email,
      isOver,
      throwIfOver,
      request: (path, { timeoutMs = REQUEST_TIMEOUT_MS, ...request } = {}) =>
        withinTime(timeoutMs, signal, async signal => {
          const response = await this.#client.request(path, { ...request, account: email, signal })
          const body = await response.arrayBuffer()
          throwIfOver()
          return new Response(body.byteLength > 0 ? body : null, response)
        }),
    }
  }

  /**
   * Ends all running tasks and aborts their requests, as when the user signs out or the application quits.
   */
  end(): void {
    this.#end.abort()
    this.#end = new AbortController()
  }
}
