import { setTimeout as wait } from 'node:timers/promises'
import { z } from 'zod'
import type { Mail } from '../accounts/account-mail'
import type { Accounts } from '../accounts/accounts'
import { dictationSchema } from '../data/records'
import type { Gatekeeper } from '../http/http-server'
import { parse } from '../http/read-body'
import { Refusal } from '../http/refusal'
import type { Routes } from '../http/routes'
import { type BackendSettings, defaultSettings } from '../settings'
import type { SpeechServer } from '../speech/speech-server'

const faultSchema = z.object({
  /** The fault affects requests whose path begins with this. */
  path: z.string(),
  times: z.number().default(1),
  delayMs: z.number().default(0),
  status: z.number().optional(),
  code: z.string().default('server_error'),
  message: z.string().default(''),
  details: z.unknown().optional(),
  /** Breaks the connection: the request is carried out, but its response is lost. */
  cut: z.boolean().default(false),
})
export type Fault = z.infer<typeof faultSchema>

const accountSchema = z.object({ email: z.string(), verified: z.boolean() })
const pastDictationsSchema = z.object({ email: z.string(), dictations: z.array(dictationSchema) })

/**
 * Lets tests change settings, read mails and make requests fail. Its routes exist only in a back end that was
 * started for tests.
 */
export class TestSwitches {
  readonly mails: Mail[] = []
  private faults: Fault[] = []
  private delays = new AbortController()

  constructor(private readonly settings: BackendSettings) {}

  readonly gatekeeper: Gatekeeper = async ({ path, signal }, hangUp) => {
    const fault = this.faults.find(candidate => path.startsWith(candidate.path))
    if (!fault) return
    if (--fault.times <= 0) this.faults = this.faults.filter(other => other !== fault)
    if (fault.delayMs) await this.delay(fault.delayMs, signal)
    if (fault.cut) hangUp()
    if (fault.status) throw new Refusal(fault.status, fault.code, fault.message, fault.details)
  }

  /** Delays a request. A reset of the test back end ends the delay early, and the request continues. */
  private async delay(milliseconds: number, caller: AbortSignal): Promise<void> {
    const reset = this.delays.signal
    await wait(milliseconds, undefined, { signal: AbortSignal.any([caller, reset]) }).catch(error => {
      if (!reset.aborted) throw error
    })
  }

  routes(accounts: Accounts, speech: () => SpeechServer): Routes {
    return {
      'POST /__test/faults': ({ body }) => {
        this.faults.push(parse(faultSchema, body))
        return { json: {} }
      },
      'POST /__test/settings': ({ body }) => {
        const known = Object.entries(parse(z.record(z.string(), z.unknown()), body))
        for (const [name] of known) {
          if (!(name in defaultSettings))
            throw new Refusal(422, 'unknown_setting', `There is no setting ${name}.`)
        }
        Object.assign(this.settings, Object.fromEntries(known))
        return { json: this.settings }
      },
      'POST /__test/reset': ({ body }) => {
        this.faults = parse(z.array(faultSchema), body)
        this.delays.abort()
        this.delays = new AbortController()
        Object.assign(this.settings, defaultSettings)
        return { json: {} }
      },
      'POST /__test/verify': ({ body }) => {
        const { email, verified } = parse(accountSchema.partial({ verified: true }), body)
        const account = accounts.find(email)
        if (!account) throw new Refusal(404, 'user_not_found', `${email} has no account.`)
        account.verified = verified ?? true
        return { json: {} }
      },
      'POST /__test/dictations': ({ body }) => {
        const { email, dictations } = parse(pastDictationsSchema, body)
        const account = accounts.find(email)
        if (!account) throw new Refusal(404, 'user_not_found', `${email} has no account.`)
        account.dictations = dictations
        return { json: {} }
      },
      'POST /__test/cut-speech': () => {
        speech().cut()
        return { json: {} }
      },
      'GET /__test/mails': () => ({ json: this.mails }),
    }
  }
}
