// Phrases: texts that the user needs again and again, and can find by a short input code.
import { EVENT_CHANNELS } from '#shared/ipc/channels'
import { AccountTasks } from '../backend/account-tasks'
import type { Feature } from '../base/feature'
import { sendEncodedSnapshot } from '../base/snapshot-encoders'
import { mainState } from '../base/state'
import type { PhrasesRepository } from '../database/phrases-repository'
import { phrasesRequests, type TextReplacement } from './requests'
import { PhrasesSyncEngine } from './sync-engine'

interface PhrasesOptions {
  /** The phrases in the database. `null` when there is no database: then the user has no phrases. */
  store: PhrasesRepository | null
  account: ConstructorParameters<typeof AccountTasks>[0]
  /** Reads the text replacements of macOS, to import them as phrases. Rejects on other systems. */
  readTextReplacements(): Promise<TextReplacement[]>
}

export function phrasesFeature({ store, account, readTextReplacements }: PhrasesOptions): Feature {
  if (!store) return { name: 'phrases', requests: phrasesRequests({ phrases: null, readTextReplacements }) }
  const engine = new PhrasesSyncEngine({
    store,
    tasks: new AccountTasks(account),
    changed: snapshot => sendEncodedSnapshot(mainState.mainWindow, EVENT_CHANNELS.phrasesChanged, snapshot),
  })
  const syncFor = (reason: Parameters<typeof engine.sync>[0]) => async () => {
    await engine.sync(reason)
  }
  return {
    name: 'phrases',
    requests: phrasesRequests({ phrases: { store, engine }, readTextReplacements }),
    accountRefreshed: syncFor('auth-refresh'),
    demoModeChanged: () => engine.startAnew(),
    online: syncFor('network-online'),
    woke: syncFor('power-resume'),
    async signingOut() {
      if (engine.getSnapshot().sync.pendingCount > 0) await engine.sync('sign-out')
    },
    hasUnsentEdits: () => engine.getSnapshot().sync.pendingCount > 0,
    hasAccountData: () => engine.getSnapshot().phrases.length > 0,
    accountReplaced: email => store.moveToAccount(email),
    signedOut: ({ byUser }) => (byUser ? engine.resetForLogout() : engine.stop()),
    stop: () => engine.stop(),
  }
}
