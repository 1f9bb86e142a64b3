// Classifies errors of services that the user reaches with their own API key, and removes such keys from the
// error messages.
import { isContextLengthError } from '#shared/agent/full-context'
import type { AgentProbeFailure, AgentProbeFailureReason } from '#shared/agent/model'

type NetworkFailure = 'timeout' | 'network'

type ProviderErrorClass =
  | 'unauthorized'
  | 'forbidden'
  | 'quota_exceeded'
  | 'not_found'
  | 'model_not_found'
  | 'rate_limited'
  | 'tools_unsupported'
  | 'bad_request'
  | 'server_error'

const QUOTA_PATTERN = /quota|balance|credit|billing|余额/i
const TOOLS_PATTERN = /\b(tools?|tool_choice|functions|function[_ ]?call(ing)?)\b/i
const MISSING_PATTERN = /not\s*(found|exist)|invalid|unknown|unsupported|no such|无效|不存在/i
const KEY_PATTERN = /api[ _-]?key|unauthori[sz]ed|authentication/i

export function classifyProviderHttpError(status: number, body: string): ProviderErrorClass {
  const isModelMissing = /model/i.test(body) && MISSING_PATTERN.test(body)
  switch (status) {
    case 401:
      return 'unauthorized'
    case 402:
      return 'quota_exceeded'
    case 403:
      return QUOTA_PATTERN.test(body) ? 'quota_exceeded' : 'forbidden'
    case 404:
      return isModelMissing ? 'model_not_found' : 'not_found'
    case 429:
      return QUOTA_PATTERN.test(body) ? 'quota_exceeded' : 'rate_limited'
    case 400:
    case 422:
      // Look for missing tool support first, since errors about it often call the model "unsupported", too.
      if (TOOLS_PATTERN.test(body)) return 'tools_unsupported'
      if (isModelMissing) return 'model_not_found'
      return KEY_PATTERN.test(body) ? 'unauthorized' : 'bad_request'
    default:
      return status >= 500 ? 'server_error' : 'bad_request'
  }
}

const BYOK_ERROR_CODES = {
  unauthorized: 'byok_unauthorized',
  forbidden: 'byok_unauthorized',
  not_found: 'byok_model_not_found',
  model_not_found: 'byok_model_not_found',
  quota_exceeded: 'byok_quota_exceeded',
  rate_limited: 'byok_rate_limited',
  tools_unsupported: 'byok_tools_unsupported',
  network: 'byok_network',
  timeout: 'byok_network',
  bad_request: 'byok_provider_error',
  server_error: 'byok_provider_error',
} as const satisfies Record<ProviderErrorClass | NetworkFailure, string>

/**
 * Classes into which an error can fall although it means that the conversation is too long, for example
 * because its message mentions the tools or the model.
 */
const VAGUE_FAILURES = ['tools_unsupported', 'model_not_found', 'bad_request', 'server_error']

/** Returns the error code for the error text of a failed request. The text may include an HTTP status. */
export function classifyByokError(text: string) {
  const failure = classifyErrorText(text)
  return VAGUE_FAILURES.includes(failure) && isContextLengthError(text)
    ? 'context_full'
    : BYOK_ERROR_CODES[failure]
}

/** Matches the HTTP status of an error, but not the port in "127.0.0.1:443". */
const STATUS_PATTERN = /(?<!\d:)\b[45]\d\d\b/
const NETWORK_ERROR_PATTERN =
  /ENOTFOUND|ECONNREFUSED|ECONNRESET|EAI_AGAIN|EHOSTUNREACH|ENETUNREACH|CERT|SSL|TLS|ERR_CONNECTION|ERR_NAME_NOT_RESOLVED|ERR_INTERNET|ERR_PROXY|socket hang up|fetch failed|network/i
const TIMEOUT_PATTERN = /time(d? )?out/i

function classifyErrorText(text: string): ProviderErrorClass | NetworkFailure {
  const status = text.match(STATUS_PATTERN)?.[0]
  if (status) return classifyProviderHttpError(Number(status), text)
  if (/(incorrect|invalid) api key|unauthori[sz]ed|authentication/i.test(text)) return 'unauthorized'
  if (/rate limit/i.test(text)) return 'rate_limited'
  if (NETWORK_ERROR_PATTERN.test(text)) return 'network'
  return TIMEOUT_PATTERN.test(text) ? 'timeout' : 'server_error'
}

export function classifyNetworkFailure(error: unknown): NetworkFailure {
  if (error instanceof Error && ['TimeoutError', 'AbortError'].includes(error.name)) return 'timeout'
  return TIMEOUT_PATTERN.test(errorMessageWithCause(error)) ? 'timeout' : 'network'
}

export function errorMessageWithCause(error: unknown): string {
  if (!(error instanceof Error)) return String(error)
  const { message, code } = toRecord(error.cause)
  const cause = String(message || code || '')
  return error.message.includes(cause) ? error.message : `${error.message} (${cause})`
}

/**
 * Returns the error message in a response. Each provider has it in another field; without a known field, the
 * whole body is the message.
 */
export function extractProviderErrorMessage(body: string): string {
  const { error, message, detail, msg } = parseRecord(body)
  const texts = [error, toRecord(error).message, message, detail, msg]
  return texts.find(text => typeof text === 'string') ?? body
}

function parseRecord(json: string): Record<string, unknown> {
  try {
    return toRecord(JSON.parse(json))
  } catch {
    return {}
  }
}

const toRecord = (value: unknown) =>
  (typeof value === 'object' && value !== null ? value : {}) as Record<string, unknown>

const REDACTED = '[redacted]'
const MIN_SECRET_LENGTH = 6
/** Prefixes of the API keys of well-known services, to recognise keys that the caller doesn't know. */
const KEY_PREFIXES = ['sk', 'tvly', 'exa', 'xai', 'pplx']
const KNOWN_KEY_PATTERN = new RegExp(`\\b(${KEY_PREFIXES.join('|')})-[\\w-]{8,}`, 'g')

export function redactSecrets(text: string, secrets: readonly string[]): string {
  return secrets
    .map(secret => secret.trim())
    .filter(secret => secret.length >= MIN_SECRET_LENGTH)
    .reduce((masked, secret) => masked.replaceAll(secret, REDACTED), text)
    .replace(KNOWN_KEY_PATTERN, `$1-${REDACTED}`)
    .replace(/bearer\s+[\w.~+/=-]{8,}/gi, `Bearer ${REDACTED}`)
}

const MAX_DETAIL_LENGTH = 300

interface FailureDetails {
  status?: number
  detail?: string
  /** API keys to remove from `detail`, in which the service may have repeated them. */
  secrets?: readonly string[]
}

export function probeFailure(
  reason: AgentProbeFailureReason,
  { status, detail = '', secrets = [] }: FailureDetails = {},
): AgentProbeFailure {
  const shown = redactSecrets(detail, secrets).replace(/\s+/g, ' ').trim().slice(0, MAX_DETAIL_LENGTH)
  return { ok: false, reason, ...(status !== undefined && { status }), ...(shown && { detail: shown }) }
}
