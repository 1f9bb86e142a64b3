import type { PhrasesSnapshot, PhrasesSyncStatus } from '#shared/phrases/records'
import type { StoredAuth } from '../backend/auth-store'
import type { AuthorizedClient } from '../backend/authorized-client'
import { currentDemoRevision, isDemoModeActive } from '../base/demo-state'
import { classifyError } from '../base/errors'
import { mt } from '../base/language'
import { singleFlight } from '../base/single-flight'
import type { PhrasesRepository } from '../database/phrases-repository'
import { CLOUD_LIMIT, PhrasesApi, PhrasesRequestError } from './phrases-api'
import { SyncRun } from './sync-run'

const DEBOUNCE_MS = 400
/** A back end that was away for a while comes back without a sign of the network. */
const OFFLINE_RETRY_MS = 60_000

/** What asked for a synchronisation. */
export type SyncReason = 'manual' | 'debounced' | 'auth-refresh' | 'network-online' | 'power-resume'

interface SyncServices {
  store: PhrasesRepository
  client: Pick<AuthorizedClient, 'request'>
  readSignIn(): Promise<Pick<StoredAuth, 'accessToken' | 'refreshToken' | 'email'>>
  /** Hears of every change of the phrases and of the state of their synchronisation. */
  changed(snapshot: PhrasesSnapshot): void
}

type SyncState = Pick<PhrasesSyncStatus, 'state' | 'errorMessage'>
const IDLE: SyncState = { state: 'idle', errorMessage: null }

/** Keeps the phrases of the signed-in user and those of the back end together. */
export class PhrasesSyncEngine {
  readonly #services: SyncServices
  #state = IDLE
  #schedule: NodeJS.Timeout | undefined
  /** Ends the run under way, which is over for good then and changes nothing any more. */
  #run = new AbortController()

  constructor(services: SyncServices) {
    this.#services = services
  }

  getSnapshot(): PhrasesSnapshot {
    const { groups, phrases, lastSyncedAt, pendingCount } = this.#services.store.getState()
    const state = isDemoModeActive() ? IDLE : this.#state
    return { groups, phrases, sync: { ...state, lastSyncedAt, pendingCount } }
  }

  emitSnapshot(): PhrasesSnapshot {
    const snapshot = this.getSnapshot()
    this.#services.changed(snapshot)
    return snapshot
  }

  /** Soon, and once for all edits till then. */
  scheduleSync(delay = DEBOUNCE_MS): void {
    clearTimeout(this.#schedule)
    if (isDemoModeActive()) return
    this.#schedule = setTimeout(() => {
      this.sync('debounced').catch(error => console.error('[nuv][phrases] sync failed (debounced)', error))
    }, delay)
  }

  /** Ends with the phrases as they are then, whatever has become of the synchronisation. */
  readonly sync = singleFlight(async (reason: SyncReason): Promise<PhrasesSnapshot> => {
    clearTimeout(this.#schedule)
    if (!isDemoModeActive()) await this.#synchronise(reason)
    return this.getSnapshot()
  })

  /** What is under way ends at once: its answers would belong to a user who has gone. */
  stop(): void {
    clearTimeout(this.#schedule)
    this.#run.abort()
    this.#state = IDLE
  }

  resetForLogout(): void {
    this.stop()
    if (isDemoModeActive()) return
    this.#services.store.clearForLogout()
    this.emitSnapshot()
  }

  async #synchronise(reason: SyncReason): Promise<void> {
    const { store, client, readSignIn } = this.#services
    this.#run = new AbortController()
    const { signal } = this.#run
    const demoRevision = currentDemoRevision()
    const isOver = () => signal.aborted || demoRevision !== currentDemoRevision()

    const { accessToken, refreshToken, email } = await readSignIn()
    if (isOver()) return
    this.#state = IDLE
    if (!accessToken || !refreshToken || !email) return
    try {
      store.ensureAccountScope(email)
      this.#show({ state: 'syncing', errorMessage: null })
      await new SyncRun({
        api: new PhrasesApi(client, email, signal),
        store,
        account: email,
        isOver,
      }).execute()
      this.#show(IDLE)
    } catch (error) {
      const signIn = await readSignIn()
      if (isOver()) {
        this.#state = IDLE
        return
      }
      this.#show(signIn.accessToken && signIn.email === email ? stateAfter(error, reason) : IDLE)
      if (this.#state.state === 'offline') this.scheduleSync(OFFLINE_RETRY_MS)
    }
  }

  #show(state: SyncState): void {
    this.#state = state
    this.emitSnapshot()
  }
}

function stateAfter(error: unknown, reason: SyncReason): SyncState {
  if (!(error instanceof PhrasesRequestError)) {
    console.error(`[nuv][phrases] sync failed (${reason})`, error)
    return { state: 'error', errorMessage: classifyError({}).message }
  }
  const { code, httpStatus } = error.failure
  console.warn(`[nuv][phrases] sync stopped: status=${httpStatus} code=${code}`)
  if (httpStatus === 0) {
    return { state: 'offline', errorMessage: classifyError({ category: 'connection' }).message }
  }
  const message =
    code === CLOUD_LIMIT ? mt('云端常用语或分组数量已达上限') : classifyError({ httpStatus }).message
  return { state: 'error', errorMessage: message }
}
