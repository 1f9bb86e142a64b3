// Recognises the refusal of a user who hasn't confirmed their e-mail address. Until they do, they get no
// speech session, and retries are useless.
import { AsrSessionError } from '../backend/errors'

const FORBIDDEN = 4403

export function isEmailUnverified(error: unknown): boolean {
  return error instanceof AsrSessionError && error.code === 'email_not_verified'
}

export function saysEmailUnverified({ code, reason }: { code: number; reason: string }): boolean {
  return code === FORBIDDEN && /^(Email not verified\.$|email_not_verified\b)/i.test(reason.trim())
}
