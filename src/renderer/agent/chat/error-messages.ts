/*
 * Turns an error of a conversation into one sentence for the user. A retry time decides first,
 * then the table's entry for the code, then the wording of the message, and a general sentence is
 * left for the rest. The Chinese sentences are also the keys that `t` looks up, so changing one
 * here parts it from its translations.
 */
import type { Translate } from '#shared/i18n/translate'
import { formatTimeOfDay } from '../../base/time-labels'
import type { AgentConversationError } from '../conversation/controller'

const SERVICE_UNAVAILABLE = 'AI 服务暂时不可用，请稍后重试。'
const SIGNED_OUT = '登录状态已失效，请重新登录 Nuvra'
const TOO_MANY_REQUESTS = '请求太频繁，请稍后再试。'
const NO_CONNECTION = '网络连接失败，请检查网络后重试。'
const SOMETHING_WRONG = '出错了，请重试。'

const AGENT_ERROR_MESSAGES: Partial<Record<string, string>> = {
  conversation_busy: '这个对话还在回复中，请稍后再试。',
  runtime_disposed: 'Nuvra Agent 已关闭，请重新打开 Nuvra。',
  empty_response: 'Nuvra Agent 没有返回内容，请重试。',
  provider_error: SERVICE_UNAVAILABLE,
  unauthorized: '登录已过期，请重新登录。',
  session_expired: SIGNED_OUT,
  device_revoked: SIGNED_OUT,
  rate_limited: TOO_MANY_REQUESTS,
  agent_rate_limited: TOO_MANY_REQUESTS,
  polish_rate_limited: TOO_MANY_REQUESTS,
  agent_request_expired: '没能及时完成，请重试。',
  upstream_timeout: 'AI 没有及时回应，请重试。',
  newapi_error: SERVICE_UNAVAILABLE,
  upstream_error: SERVICE_UNAVAILABLE,
  model_access_refused: '语言模型不接受这个密钥',
  polish_needs_language_model: '这需要语言模型：从 ollama.com 安装 Ollama，再运行 ollama pull gemma3',
  agent_stream_incomplete: SERVICE_UNAVAILABLE,
  agent_stream_invalid: SERVICE_UNAVAILABLE,
  internal_error: SOMETHING_WRONG,
  network_error: NO_CONNECTION,
  context_full: '这个对话对模型来说太长了。请开始新的对话，或缩短这条消息。',

  // Error codes that the page itself sets when one of its requests has failed.
  send_failed: '发送失败，请重试。',
  load_failed: '对话加载失败，请重试。',
  delete_failed: '删除失败，请重试。',
  rename_failed: '重命名失败，请重试。',
  controls_failed: '设置未保存，请重试。',
  approval_failed: '操作未完成，请重试。',
  interaction_failed: '回答未提交，请重试。',

  // Errors of the language model that the user has set up with an API key of their own.
  byok_not_configured: '自己的 API 还没配置完整，请在「设置 › Nuvra Agent」里填写 Base URL、API Key 和模型。',
  byok_key_unavailable: 'API Key 无法读取，请在「设置 › Nuvra Agent」里重新填写。',
  byok_unauthorized: '你的 API Key 无效或已过期，请在「设置 › Nuvra Agent」里检查。',
  byok_model_not_found: '找不到你配置的模型，请在「设置 › Nuvra Agent」里检查模型名。',
  byok_quota_exceeded: '你的 API 账户余额或额度不足。',
  byok_rate_limited: '你的 API 服务限流了，请稍后再试。',
  byok_tools_unsupported: '你配置的模型不支持工具调用，请换一个支持 function calling 的模型。',
  byok_network: '连不上你配置的 API 地址，请检查网络、代理或 Base URL。',
  byok_provider_error: '你的 API 服务返回错误，请稍后重试或检查配置。',
}

/**
 * Matches anywhere in a message and in either case, so "TypeError: Fetch failed" counts. Without
 * the `g` flag, `test` keeps no position between calls.
 */
const CONNECTION_FAILURE =
  /ERR_CONNECTION|ERR_INTERNET|ERR_NAME_NOT_RESOLVED|ECONNREFUSED|ENOTFOUND|ETIMEDOUT|fetch failed/i

/** The translated text for an error. An unknown code reads as a connection problem or a general failure. */
export function agentErrorMessage({ code, message, retryAt }: AgentConversationError, t: Translate): string {
  // Comes before the code is looked at, so an error with a retry time gets this sentence whatever
  // its code. A time of 0 counts as none.
  if (retryAt) return t('你的 API 服务限流了，请在 {{time}} 之后再试。', { time: formatTimeOfDay(retryAt) })
  // The code "constructor" would otherwise find what the table inherits from `Object.prototype`,
  // which is no text. For a code without an entry this is `false`, and the next line falls back.
  const known = Object.hasOwn(AGENT_ERROR_MESSAGES, code) && AGENT_ERROR_MESSAGES[code]
  return t(known || (CONNECTION_FAILURE.test(message) ? NO_CONNECTION : SOMETHING_WRONG))
}
