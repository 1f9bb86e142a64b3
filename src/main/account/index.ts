import path from 'node:path'
import type { Desktop } from '#desktop/contract'
import { AuthStore, SIGNED_OUT, storedAuthSchema } from '../backend/auth-store'
import { AuthorizedClient } from '../backend/authorized-client'
import { apiBaseUrl, BackendClient } from '../backend/backend-client'
import { demoModeFailure } from '../backend/results'
import { TokenRefresher } from '../backend/token-refresh'
import { TokenSealing } from '../backend/token-sealing'
import { isE2EMode } from '../base/automation'
import { isDemoModeActive } from '../base/demo-state'
import type { Serving } from '../base/feature'
import { JsonFileStore } from '../base/json-file-store'
import { AccountApi } from './account-api'
import { AccountCache, accountCacheSchema, EMPTY_ACCOUNT_CACHE } from './account-cache'
import { AccountUpkeep } from './account-upkeep'
import { AuthApi } from './auth-api'
import { authRequests } from './auth-requests'
import { profileRequests } from './profile-requests'
import { openRecaptchaWindow } from './recaptcha-window'
import { type AccountEvents, SignInState } from './sign-in-state'
import { NO_SYNCED_ACCOUNT, SyncedAccount, syncedAccountSchema } from './synced-account'

interface AccountOptions {
  desktop: Pick<Desktop, 'app' | 'vault' | 'windows' | 'messages' | 'dialogs'>
  readDeviceId: () => Promise<string>
  events: AccountEvents
  apiOrigin?: string
}

export interface Account {
  feature: Serving<'buildAuthState' | 'handleAuthRevocation'>
  /** Sends the features' requests to the back end in the name of the signed-in user. */
  client: AuthorizedClient
  store: AuthStore
  cache: AccountCache
  refresher: TokenRefresher
  /**
   * Fetches the profile again and lets the features synchronise. For requests that found the access token
   * expired: the account's data may be old then.
   */
  refreshProfile: () => void
}

export function createAccount({
  desktop,
  readDeviceId,
  events,
  apiOrigin = apiBaseUrl(desktop.app.isPackaged),
}: AccountOptions): Account {
  const file = (name: string) => path.join(desktop.app.folder('user-data'), name)
  const store = new AuthStore(
    new JsonFileStore(file('auth.json'), storedAuthSchema, SIGNED_OUT),
    new TokenSealing(desktop),
  )
  const cache = new AccountCache(
    new JsonFileStore(file('account-cache.json'), accountCacheSchema, EMPTY_ACCOUNT_CACHE),
    store,
  )
  const backend = new BackendClient(apiOrigin, readDeviceId)
  const authApi = new AuthApi(backend, desktop.app.version)
  const syncedAccount = new SyncedAccount({
    file: new JsonFileStore(file('synced-account.json'), syncedAccountSchema, NO_SYNCED_ACCOUNT),
    api: authApi,
    events,
    dialogs: desktop.dialogs,
  })
  const signInState = new SignInState({
    store,
    cache,
    syncedAccount,
    api: authApi,
    events,
    dialogs: desktop.dialogs,
  })
  const refresher = new TokenRefresher({
    store,
    requestTokenRefresh: refreshToken => authApi.requestTokenRefresh(refreshToken),
    onRejected: (error, refreshToken) => signInState.handleTerminalRefreshFailure(error, refreshToken),
  })
  const client = new AuthorizedClient(backend, store, refresher)
  const refreshProfile = () => void upkeep.refreshAccountProfile()
  const api = new AccountApi(client, refreshProfile)
  const upkeep = new AccountUpkeep({ store, cache, refresher, api, signInState, syncedAccount, events })

  return {
    client,
    store,
    cache,
    refresher,
    refreshProfile,
    feature: {
      name: 'account',
      host: {
        buildAuthState: () => signInState.buildAuthState(),
        handleAuthRevocation: (error, tokens) => signInState.handleAuthRevocation(error, tokens),
      },
      requests: {
        ...authRequests({ api: authApi, store, signInState, syncedAccount, upkeep, events }),
        ...profileRequests({ api, store, cache }),
        requestRecaptchaToken: (_page, { action }) =>
          isDemoModeActive() ? demoModeFailure() : openRecaptchaWindow(desktop, action),
      },
      // In automated runs, don't refresh tokens and profiles: the script sets who is signed in.
      ...(!isE2EMode && {
        beforeWindows: () => upkeep.start(),
        async afterWindows() {
          upkeep.startAuthWatchdog()
          await upkeep.reportStartupRefresh()
        },
        woke: () => upkeep.refreshTokenIfNeeded('wake'),
        windowFocused: () => void upkeep.refreshIncompleteProfile(),
      }),
      flush: () => cache.flush(),
      stop: () => upkeep.stopAuthWatchdog(),
      // A pending token refresh has already used up the stored refresh token: wait for the new tokens and
      // save them.
      async shutDown() {
        await refresher.stop()
        await store.saveUnsaved()
      },
    },
  }
}
