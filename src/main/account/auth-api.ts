import { z } from 'zod'
import { type UserProfile, userProfileSchema } from '#shared/account/records'
import type { BackendError } from '#shared/errors/envelope'
import { storedAuthSchema, type TokenPair } from '../backend/auth-store'
import type { BackendClient } from '../backend/backend-client'
import { readReply } from '../backend/backend-reply'

const LOGOUT_TIMEOUT_MS = 5_000

const tokenPairSchema = storedAuthSchema
  .pick({ accessExpiresAt: true, refreshExpiresAt: true })
  .extend({ accessToken: z.string().min(1), refreshToken: z.string().min(1) })

const registrationSchema = z.union([
  z.object({ status: z.literal('pending_email_verification') }).transform(() => null),
  tokenPairSchema,
  z.object({ accessToken: z.undefined() }).transform(() => null),
])

const statusReplySchema = z.object({ status: z.string() })

export interface Credentials {
  email: string
  password: string
}

/** Requests to the back end that need no signed-in user. */
export class AuthApi {
  readonly #client: BackendClient
  readonly #appVersion: string

  constructor(client: BackendClient, appVersion: string) {
    this.#client = client
    this.#appVersion = appVersion
  }

  /** Registers an account. Resolves to `null` if its address must be verified before the first sign-in. */
  async registerAccount(
    credentials: Credentials,
    recaptchaToken: string,
  ): Promise<TokenPair | BackendError | null> {
    const response = await this.#enter('/register', credentials, { recaptcha_token: recaptchaToken })
    return readReply(response, registrationSchema)
  }

  async loginAccount(credentials: Credentials): Promise<TokenPair | BackendError> {
    return readReply(await this.#enter('/login', credentials), tokenPairSchema)
  }

  /** Fetches the profile of the user whom the token belongs to, while that token isn't stored yet. */
  async getProfile(accessToken: string): Promise<UserProfile | BackendError> {
    return readReply(await this.#client.authorizedRequest('/v1/me/profile', accessToken), userProfileSchema)
  }

  async requestTokenRefresh(refreshToken: string): Promise<TokenPair | BackendError> {
    return readReply(
      await this.#client.postAuth('/refresh', { refresh_token: refreshToken }),
      tokenPairSchema,
    )
  }

  /** Ignores errors: on this computer the user is signed out, whether the back end hears of it or not. */
  async revokeRefreshToken(refreshToken: string): Promise<void> {
    const signal = AbortSignal.timeout(LOGOUT_TIMEOUT_MS)
    await this.#client.postAuth('/logout', { refresh_token: refreshToken }, { signal }).catch(() => {})
  }

  async resendVerificationEmail(email: string, recaptchaToken: string) {
    const body = { email, recaptcha_token: recaptchaToken }
    return readReply(await this.#client.postAuth('/resend-verification', body), statusReplySchema)
  }

  async requestPasswordReset(email: string) {
    return readReply(await this.#client.postAuth('/forgot-password', { email }), statusReplySchema)
  }

  async #enter(path: string, credentials: Credentials, more: object = {}): Promise<Response> {
    const body = { ...credentials, platform: process.platform, app_version: this.#appVersion, ...more }
    return this.#client.postAuth(path, body, { headers: { 'X-Device-Id': await this.#client.deviceId() } })
  }
}
