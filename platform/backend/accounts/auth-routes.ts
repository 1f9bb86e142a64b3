import { z } from 'zod'
import { parse } from '../http/read-body'
import { Refusal } from '../http/refusal'
import type { Call, Routes } from '../http/routes'
import type { BackendSettings } from '../settings'
import type { AccountMail } from './account-mail'
import type { Accounts, Device } from './accounts'
import { passwordSchema } from './passwords'
import { RateLimit } from './rate-limit'
import type { Tokens } from './tokens'

const emailSchema = z
  .string()
  .trim()
  .max(255)
  .regex(/^[^\s@]+@[^\s@]+\.[^\s@]+$/)
const credentialsSchema = z.object({
  email: emailSchema,
  password: passwordSchema,
  platform: z.string().default(''),
  app_version: z.string().default(''),
})
const recaptchaSchema = z.object({ recaptcha_token: z.string().default('') })
const refreshTokenSchema = z.object({ refresh_token: z.string() })

const TEN_MINUTES = 600_000

/** Routes to register, sign in and sign out, and to request mails for verification and new passwords. */
export function authRoutes(
  accounts: Accounts,
  tokens: Tokens,
  mail: AccountMail,
  settings: BackendSettings,
): Routes {
  const mails = new RateLimit(10, TEN_MINUTES, 'rate_limited')

  function requireHuman(call: Call, action: string): void {
    if (!settings.hasSafetyCheck) return
    const { recaptcha_token } = parse(recaptchaSchema, call.body)
    if (!recaptcha_token) throw new Refusal(400, 'recaptcha_token_required', 'The safety check is missing.')
    if (tokens.readOnce('human', recaptcha_token)?.action !== action) {
      throw new Refusal(400, 'recaptcha_failed', 'The safety check failed.')
    }
  }

  function countMail(email: string): void {
    mails.check(email)
    mails.count(email)
  }

  return {
    'POST /v1/auth/register': async call => {
      const { email, password, ...device } = parse(credentialsSchema, call.body)
      requireHuman(call, 'auth_register')
      const account = await accounts.register(email, password)
      if (account.verified) return { json: await accounts.signIn(account, deviceOf(call, device)) }
      mail.sendVerification(account)
      return { json: { status: 'pending_email_verification' } }
    },

    'POST /v1/auth/login': async call => {
      const { email, password, ...device } = parse(credentialsSchema, call.body)
      const account = await accounts.authenticate(email, password)
      return { json: await accounts.signIn(account, deviceOf(call, device)) }
    },

    'POST /v1/auth/refresh': async call => ({
      json: await accounts.refresh(parse(refreshTokenSchema, call.body).refresh_token),
    }),

    'POST /v1/auth/logout': async call => {
      await accounts.signOut(parse(refreshTokenSchema, call.body).refresh_token)
      return { json: { status: 'signed_out' } }
    },

    // Requests for a verification or password mail get the same response for every address, and so don't
    // reveal which addresses have an account.
    'POST /v1/auth/resend-verification': call => {
      const { email } = parse(z.object({ email: emailSchema }), call.body)
      requireHuman(call, 'auth_resend_verification')
      countMail(email)
      const account = accounts.find(email)
      if (account && !account.verified) mail.sendVerification(account)
      return { status: 202, json: { status: 'sent' } }
    },

    'POST /v1/auth/forgot-password': call => {
      const { email } = parse(z.object({ email: emailSchema }), call.body)
      countMail(email)
      const account = accounts.find(email)
      if (account) mail.sendPasswordReset(account)
      return { status: 202, json: { status: 'sent' } }
    },
  }
}

function deviceOf(call: Call, { platform, app_version }: { platform: string; app_version: string }): Device {
  return { deviceId: String(call.headers['x-device-id'] ?? 'unknown'), platform, appVersion: app_version }
}
