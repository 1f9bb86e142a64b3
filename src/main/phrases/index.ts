// Phrases: texts of the user's own that a few letters bring.
import type { AuthStore } from '../backend/auth-store'
import type { AuthorizedClient } from '../backend/authorized-client'
import type { Feature } from '../base/feature'
import { sendEvent } from '../base/requests'
import { mainState } from '../base/state'
import type { PhrasesRepository } from '../database/phrases-repository'
import { phrasesRequests, type TextReplacement } from './requests'
import { PhrasesSyncEngine } from './sync-engine'

interface PhrasesOptions {
  /** Null where there is no database, and so no phrases. */
  store: PhrasesRepository | null
  account: { client: Pick<AuthorizedClient, 'request'>; store: Pick<AuthStore, 'read'> }
  /** Rejects where the system has no such source. */
  readTextReplacements(): Promise<TextReplacement[]>
}

export function phrasesFeature({ store, account, readTextReplacements }: PhrasesOptions): Feature {
  if (!store) return { name: 'phrases', requests: phrasesRequests({ phrases: null, readTextReplacements }) }
  const engine = new PhrasesSyncEngine({
    store,
    client: account.client,
    readSignIn: () => account.store.read(),
    changed: snapshot => sendEvent(mainState.mainWindow, 'phrasesChanged', snapshot),
  })
  const syncFor = (reason: Parameters<typeof engine.sync>[0]) => async () => {
    await engine.sync(reason)
  }
  return {
    name: 'phrases',
    requests: phrasesRequests({ phrases: { store, engine }, readTextReplacements }),
    accountRefreshed: syncFor('auth-refresh'),
    online: syncFor('network-online'),
    woke: syncFor('power-resume'),
    signedOut: ({ awaitsVerification }) => (awaitsVerification ? engine.stop() : engine.resetForLogout()),
    stop: () => engine.stop(),
  }
}
