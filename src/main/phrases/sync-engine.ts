import type { PhrasesSnapshot } from '#shared/phrases/records'
import type { PhrasesRepository } from '../database/phrases-repository'

interface SyncServices {
  store: PhrasesRepository
  /** Hears of every change of the phrases and of the state of their synchronisation. */
  changed(snapshot: PhrasesSnapshot): void
}

export class PhrasesSyncEngine {
  readonly #services: SyncServices

  constructor(services: SyncServices) {
    this.#services = services
  }

  getSnapshot(): PhrasesSnapshot {
    const { groups, phrases, lastSyncedAt, pendingCount } = this.#services.store.getState()
    return { groups, phrases, sync: { state: 'idle', lastSyncedAt, pendingCount, errorMessage: null } }
  }

  emitSnapshot(): PhrasesSnapshot {
    const snapshot = this.getSnapshot()
    this.#services.changed(snapshot)
    return snapshot
  }
}
