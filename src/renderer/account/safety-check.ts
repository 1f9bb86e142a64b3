import type { RecaptchaTokenResult } from '#shared/account/records'
import type { RequestFailure } from '#shared/account/requests'

/**
 * Whether the service refused a request because it wants a safety check. The first request is always sent
 * without its token, so that services without such a check never show one to the user.
 */
export const wantsSafetyCheck = (answer: { ok: true } | RequestFailure) =>
  !answer.ok && answer.code === 'recaptcha_token_required'

type FailedCheck = Exclude<RecaptchaTokenResult | RequestFailure, { ok: true }>

/** Returns the message for a failed safety check; `null` when the user has closed its window. */
export function failedCheckText(check: FailedCheck): string | null {
  const error = 'error' in check ? check.error : ''
  if (error === 'cancelled') return null
  return error === 'timeout' ? '安全验证不可用' : '安全验证失败，请重试'
}
