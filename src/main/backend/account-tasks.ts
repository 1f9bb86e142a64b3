// What features do in the background for the signed-in user. When the user leaves, it must neither go on in the
// name of the next one nor leave anything behind for them.
import { currentDemoRevision, isDemoModeActive } from '../base/demo-state'
import { withinTime } from '../base/within-time'
import type { AuthStore } from './auth-store'
import type { AuthorizedClient, AuthorizedRequest } from './authorized-client'

const REQUEST_TIMEOUT_MS = 30_000

interface TaskRequest extends Omit<AuthorizedRequest, 'account' | 'signal'> {
  timeoutMs?: number
}

export interface AccountTask {
  /** Its user's e-mail address. */
  account: string
  /** Then nothing that came of the task may be stored. */
  isOver(): boolean
  /** To be called after an `await`, before anything is stored. */
  throwIfOver(): void
  /** Gives an answer that has arrived as a whole, and none to a task that is over. */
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

  /** Null while there is no user to do it for. */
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

  /** The user has left, or the application quits: running tasks are over, and their requests end at once. */
  end(): void {
    this.#end.abort()
    this.#end = new AbortController()
  }
}
