// Phrases: texts of the user's own that a few letters bring.
import type { Feature } from '../base/feature'
import { sendEvent } from '../base/requests'
import { mainState } from '../base/state'
import type { PhrasesRepository } from '../database/phrases-repository'
import { phrasesRequests, type TextReplacement } from './requests'
import { PhrasesSyncEngine } from './sync-engine'

interface PhrasesOptions {
  /** Null where there is no database, and so no phrases. */
  store: PhrasesRepository | null
  /** Rejects where the system has no such source. */
  readTextReplacements(): Promise<TextReplacement[]>
}

export function phrasesFeature({ store, readTextReplacements }: PhrasesOptions): Feature {
  const engine =
    store &&
    new PhrasesSyncEngine({
      store,
      changed: snapshot => sendEvent(mainState.mainWindow, 'phrasesChanged', snapshot),
    })
  return { name: 'phrases', requests: phrasesRequests({ store, engine, readTextReplacements }) }
}
