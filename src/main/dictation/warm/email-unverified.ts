// A user who has yet to open the link in the mail gets no speech session: asking again is useless until then.
import { AsrSessionError } from '../backend/errors'

const FORBIDDEN = 4403

export function isEmailUnverified(error: unknown): boolean {
  return error instanceof AsrSessionError && error.code === 'email_not_verified'
}

export function saysEmailUnverified({ code, reason }: { code: number; reason: string }): boolean {
  return code === FORBIDDEN && /^(Email not verified\.$|email_not_verified\b)/i.test(reason.trim())
}
