import { z } from 'zod'
import type { Dialogs } from '#desktop/contract'
import type { UserProfile } from '#shared/account/records'
import type { TokenPair } from '../backend/auth-store'
import { NotSignedInError } from '../backend/authorized-client'
import { isBackendError } from '../backend/backend-error'
import type { JsonFileStore } from '../base/json-file-store'
import { mt } from '../base/language'
import { logError } from '../base/log'
import { mainState } from '../base/state'
import type { AuthApi } from './auth-api'
import type { AccountEvents } from './sign-in-state'

export const syncedAccountSchema = z.object({
  email: z.string().default(''),
  /**
   * When the account was created, by the clock of the back end. A lost account that is created again has
   * another time.
   */
  createdAt: z.string().default(''),
})
type StoredSyncedAccount = z.infer<typeof syncedAccountSchema>

export const NO_SYNCED_ACCOUNT: StoredSyncedAccount = syncedAccountSchema.parse({})

interface SyncedAccountServices {
  file: JsonFileStore<StoredSyncedAccount>
  api: Pick<AuthApi, 'getProfile'>
  events: Pick<AccountEvents, 'hasAccountData' | 'accountReplaced'>
  dialogs: Pick<Dialogs, 'message'>
}

/**
 * Remembers the account that the phrases and terms on this computer belong to, also after the back end has
 * ended the sign-in. If the back end loses the account, this computer may have the only copy of them.
 */
export class SyncedAccount {
  readonly #services: SyncedAccountServices

  constructor(services: SyncedAccountServices) {
    this.#services = services
  }

  remember(email: string, { createdAt }: UserProfile): Promise<void> {
    return this.#write({ email, createdAt: createdAt ?? '' })
  }

  forget(): Promise<void> {
    return this.#write(NO_SYNCED_ACCOUNT)
  }

  /**
   * Gives the phrases and terms on this computer to the account that is signing in, if it replaces the former
   * one. Must be called before anything is synchronised: what a new account lacks would count as deleted.
   * Throws when the account's profile can't be fetched, when the user cancels the question, and when a
   * feature fails in `accountReplaced`.
   */
  async handOverTo(email: string, { accessToken }: TokenPair, { isNew }: { isNew: boolean }): Promise<void> {
    const { file, api, events } = this.#services
    const former = await file.read().catch(() => NO_SYNCED_ACCOUNT)
    if (!former.createdAt) return
    const profile = await api.getProfile(accessToken!)
    if (isBackendError(profile)) throw new Error(`no profile: ${profile.code}`)
    const newerBy = Date.parse(profile.createdAt ?? former.createdAt) - Date.parse(former.createdAt)
    const isSameAddress = email.toLowerCase() === former.email.toLowerCase()
    // An account that already existed has phrases and terms of its own. An account that was registered just
    // now is new, whatever the clocks say.
    const isReplaced = isSameAddress
      ? newerBy !== 0
      : (isNew || newerBy > 0) && (await this.#isWanted(former.email))
    if (isReplaced) await events.accountReplaced(email)
  }

  async #write(account: StoredSyncedAccount): Promise<void> {
    await this.#services.file
      .write(account)
      .catch(error => logError('[nuv] the synchronised account could not be written', error))
  }

  /**
   * Asks the user whether the new account gets the phrases and terms of the former one. Throws when they
   * cancel: then the sign-in fails and the data stays as it is.
   */
  async #isWanted(formerEmail: string): Promise<boolean> {
    const { events, dialogs } = this.#services
    if (!(await events.hasAccountData())) return false
    const answer = await dialogs.message(
      {
        type: 'question',
        buttons: [mt('带到新账号'), mt('删除它们'), mt('取消')],
        defaultId: 0,
        cancelId: 2,
        title: mt('常用语和词典'),
        message: mt('这台电脑上还有 {{email}} 的常用语和词典。要带到你的新账号吗？', { email: formerEmail }),
        detail: mt('否则它们会从这台电脑上删除。'),
      },
      mainState.mainWindow,
    )
    if (answer === 2) throw new NotSignedInError()
    return answer === 0
  }
}
