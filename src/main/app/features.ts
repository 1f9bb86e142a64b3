// The features of this application. One joins by adding its line here; without its line its requests are
// refused and its members of the snapshot keep their defaults.
import type { Desktop } from '#desktop/contract'
import { createAccount } from '../account'
import type { Feature } from '../base/feature'
import type { DatabaseStores, FallbackStores } from '../database'
import type { SettingsWriter } from '../settings/apply'
import { settingsRequests } from '../settings/requests'
import type { SettingsStore } from '../settings/settings-store'
import { systemImportRequests } from '../settings/system-imports'
import type { Hook, HookArguments } from './hooks'
import { tellTogether } from './hooks'
import type { QuitSequence } from './quit'
import { shellRequests } from './shell-requests'

/** What a feature may be given. */
export interface Services {
  desktop: Desktop
  settings: SettingsStore
  stores: DatabaseStores | FallbackStores
  settingsWriter: SettingsWriter
  quit: QuitSequence
  /** Tells every feature what happened, as in `tell('signedIn')`. */
  tell<Name extends Hook>(hook: Name, ...args: HookArguments<Name>): Promise<void>
}

export function createFeatures({ desktop, settings, settingsWriter }: Services): Feature[] {
  const account = createAccount({
    desktop,
    readDeviceId: async () => (await settings.read()).installId,
    events: {
      signedIn: () => tellTogether(features, 'signedIn'),
      signedOut: end => tellTogether(features, 'signedOut', end),
      accountRefreshed: () => tellTogether(features, 'accountRefreshed'),
    },
  })
  const features: Feature[] = [
    account.feature,
    { name: 'windows', requests: shellRequests },
    { name: 'settings', requests: settingsRequests(desktop, settingsWriter) },
    {
      name: 'system imports',
      requests: systemImportRequests(desktop.dialogs, settingsWriter, {
        readContactNames: unsupported,
        readDictionaryWords: unsupported,
      }),
    },
  ]
  return features
}

/** Only macOS lets applications read its contacts and its dictionary. */
async function unsupported(): Promise<never> {
  throw new Error('unsupported-platform')
}
