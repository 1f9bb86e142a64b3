/*
 * Turns an error code, category or HTTP status into a translated message with a category and
 * severity. classifyError tries these sources from the most to the least specific and ends with a
 * generic error. For a code in the catalogue it first asks errorMessageForCode for a text with
 * figures from the details, such as a wait in seconds. classifyWsClose reduces the close of the
 * speech connection to the same kind of input and hands it to classifyError, so both share one
 * order of precedence.
 */
import {
  type ErrorCategory,
  type ErrorDetails,
  type ErrorSeverity,
  errorDetailsSchema,
} from '../dictation/records'
import type { Translate } from '../i18n/translate'
import {
  ERROR_CATEGORY_MESSAGES,
  ERROR_CODE_MESSAGES,
  type ErrorCodeInfo,
  HTTP_STATUS_ERRORS,
  isErrorCategory,
} from './catalogue'
import { missingLanguageMessage } from './missing-speech-languages'

/** An error as the user sees it. `message` is always the application's own text, never the server's. */
export interface ClassifiedError {
  message: string
  category: ErrorCategory
  severity: ErrorSeverity
}

export interface ErrorClassificationInput {
  code?: string | null
  category?: string | null
  /** The server's own text. Only for the log, never shown to the user. */
  message?: string | null
  details?: unknown
  httpStatus?: number
  /** The recognised text was kept and the user can retry the polish. */
  preservedTranscript?: boolean
}

/**
 * Compares exactly, so a caller has to trim the code first, as classifyError does.
 */
export function isSessionLimitCode(code: string | null | undefined): boolean {
  return code === 'asr_session_max_length'
}

export function classifyError(input: ErrorClassificationInput, t: Translate): ClassifiedError {
  // Details that don't fit the schema become undefined instead of throwing, which costs the
  // figures in the message but not the classification.
  const details = errorDetailsSchema.safeParse(input.details).data
  const code = trimmedText(input.code)
  const known = ERROR_CODE_MESSAGES.get(code)
  if (known) {
    // A null here makes classified() fall back to the catalogue's own text.
    const message = errorMessageForCode(code, details, input.preservedTranscript ?? false, t)
    return classified(known, t, message)
  }
  const { category } = input
  // "generic" is passed over because the HTTP status may say more: with status 502 the user reads
  // that the service is unavailable.
  if (category && isErrorCategory(category) && category !== 'generic') {
    const wait = category === 'rate-limit' ? waitMessage(details, t) : null
    return {
      message: wait ?? t(ERROR_CATEGORY_MESSAGES[category]),
      category,
      severity: TRANSIENT_CATEGORIES.has(category) ? 'transient' : 'terminal',
    }
  }
  const byStatus = input.httpStatus === undefined ? undefined : HTTP_STATUS_ERRORS.get(input.httpStatus)
  if (byStatus) return classified(byStatus, t)
  return { message: t(ERROR_CATEGORY_MESSAGES.generic), category: 'generic', severity: 'transient' }
}

/**
 * Decides the severity only for errors classified by their category; those found by code or status
 * bring their own from the catalogue.
 */
const TRANSIENT_CATEGORIES = new Set<ErrorCategory>(['rate-limit', 'connection', 'upstream', 'policy'])

function classified(info: ErrorCodeInfo, t: Translate, message?: string | null): ClassifiedError {
  return { message: message ?? t(info.messageZh), category: info.category, severity: info.severity }
}

const RATE_LIMITED_CODES = new Set([
  'polish_rate_limited',
  'agent_rate_limited',
  'ime_rate_limited',
  'login_rate_limited',
  'register_rate_limited',
  'forgot_password_rate_limited',
  'captcha_challenge_rate_limited',
])
const UPSTREAM_ERROR_CODES = new Set(['upstream_timeout', 'newapi_error', 'polish_stream_incomplete'])

/**
 * Returns a message that is more precise than the catalogue's, such as one with the time to wait; `null` when
 * there is none.
 */
export function errorMessageForCode(
  code: string,
  details: ErrorDetails | undefined,
  preservedTranscript: boolean,
  t: Translate,
): string | null {
  if (preservedTranscript && UPSTREAM_ERROR_CODES.has(code)) {
    return t('AI 服务暂时繁忙，已保留原始文字，可点击重试')
  }
  // Returns even when there is no wait to name, so a rate limit isn't checked against the quota
  // messages below.
  if (RATE_LIMITED_CODES.has(code)) return waitMessage(details, t)

  const { used, limit, max_session_seconds, max_zh_chars: zh = 0, max_en_words: en = 0 } = details ?? {}
  if (isSessionLimitCode(code)) {
    // `??` keeps a max_session_seconds of 0, which then gives null even if `limit` is set.
    const seconds = max_session_seconds ?? limit ?? 0
    if (seconds <= 0) return null
    // Rounds to whole minutes but shows at least one: 300 seconds give 5, and 20 seconds give 1
    // instead of 0.
    const maxMin = Math.max(1, Math.round(seconds / 60))
    return t('单次录音已达 {{maxMin}} 分钟，请重新开始听写', { maxMin })
  }
  if (code === 'speech_language_missing') return missingLanguageMessage(details, t)
  // The text names both limits, so one alone isn't enough.
  if (code === 'write_length_exceeded' && zh > 0 && en > 0) {
    return t('请求篇幅超出上限（约 {{zh}} 字 / {{en}} 英文词），请缩短要求后重试', { zh, en })
  }
  // A `used` of 0 is a valid count and gives "0/50", whereas a missing, zero or negative limit
  // gives null.
  if (used === undefined || !limit || limit < 0) return null
  if (code === 'notes_limit_reached') return t('笔记数量已达上限（{{used}}/{{limit}}）', { used, limit })
  if (code === 'phrases_limit_reached') return t('常用语数量已达上限（{{used}}/{{limit}}）', { used, limit })
  return null
}

function waitMessage(details: ErrorDetails | undefined, t: Translate): string | null {
  const wait = details?.retry_after_sec ?? 0
  // Rounds up so that the user doesn't retry too early: 2.2 seconds become 3, and 0.3 become 1.
  return wait > 0 ? t('操作太频繁，请 {{seconds}} 秒后再试', { seconds: Math.max(1, Math.ceil(wait)) }) : null
}

/** How the speech connection was closed. */
export interface WsClose {
  code: number
  reason?: string
  errorCode?: string
  category?: string
  details?: unknown
}

const WS_CLOSE_REASON_CODES = new Map([
  ['ASR session exceeded maximum length.', 'asr_session_max_length'],
  ['Email not verified.', 'email_not_verified'],
])
/**
 * The status counts only if the catalogue lacks the code and the category doesn't settle the
 * matter.
 */
const WS_CLOSE_CODE_ERRORS = new Map<number, { code: string; httpStatus?: number }>([
  [4409, { code: 'concurrent_limit', httpStatus: 409 }],
  [4410, { code: 'warm_expired' }],
  [4401, { code: 'session_token_expired', httpStatus: 401 }],
  [4408, { code: 'protocol_error' }],
  [1011, { code: 'server_error', httpStatus: 500 }],
])

/**
 * Looks at the explicit error code first, then the reason, and last the numeric close code, which
 * says the least about the cause.
 */
export function classifyWsClose(close: WsClose, t: Translate): ClassifiedError {
  const { category, details } = close
  const errorCode = trimmedText(close.errorCode)
  const reason = trimmedText(close.reason)
  if (errorCode) return classifyError({ code: errorCode, category, details }, t)
  if (reason === 'timeout') return classifyError({ code: 'timeout', details }, t)
  // Accepts any case and further text after the code, as in "Email_Not_Verified: x".
  if (/^email_not_verified\b/i.test(reason)) return classifyError({ code: 'email_not_verified', details }, t)
  // A reason counts as a code only if the catalogue has it. Other free text falls through to the
  // close code.
  const reasonCode = WS_CLOSE_REASON_CODES.get(reason) ?? (ERROR_CODE_MESSAGES.has(reason) ? reason : null)
  if (reasonCode) return classifyError({ code: reasonCode, category, details }, t)
  const byCloseCode = WS_CLOSE_CODE_ERRORS.get(close.code) ?? { code: 'connection_lost' }
  return classifyError({ ...byCloseCode, category, details }, t)
}

// Trims a text. Returns "" for other values, which may come from the JSON of other programs.
function trimmedText(value: unknown): string {
  return typeof value === 'string' ? value.trim() : ''
}
