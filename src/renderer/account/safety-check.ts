import type { RecaptchaTokenResult } from '#shared/account/records'
import type { RequestFailure } from '#shared/account/requests'

/**
 * Services that want a safety check refuse the first request, which comes without its token. The others never trouble
 * the user with one.
 */
export const wantsSafetyCheck = (answer: { ok: true } | RequestFailure) =>
  !answer.ok && answer.code === 'recaptcha_token_required'

type FailedCheck = Exclude<RecaptchaTokenResult | RequestFailure, { ok: true }>

/** Closing the window of the check is the user's own choice and needs no comment. */
export function failedCheckText(check: FailedCheck): string | null {
  const error = 'error' in check ? check.error : ''
  if (error === 'cancelled') return null
  return error === 'timeout' ? '安全验证不可用' : '安全验证失败，请重试'
}
