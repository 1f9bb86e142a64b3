import type {
  AgentModelProbeResult,
  AgentProbeFailureReason,
  AgentSearchProbeResult,
} from '#shared/agent/model'

/** Translation keys that say why a test of the language model or the web search has failed. */
export const PROBE_FAILURE_MESSAGES: Record<AgentProbeFailureReason, string> = {
  missing_key: '还没有填写 API Key。',
  missing_model: '还没有填写模型。',
  invalid_url: 'Base URL 无效，需要以 http:// 或 https:// 开头。',
  unauthorized: 'API Key 无效或已过期。',
  forbidden: '这个 Key 没有访问权限（可能是地区或权限限制）。',
  not_found: '接口地址不存在，请检查 Base URL（通常以 /v1 结尾）。',
  model_not_found: '找不到这个模型，或这个 Key 无权使用它。',
  quota_exceeded: '账户余额或额度不足。',
  rate_limited: '请求太频繁，被服务方限流了，请稍后再试。',
  tools_unsupported: '这个模型不支持工具调用（function calling），Nuvra Agent 无法使用。',
  bad_request: '服务方拒绝了请求，请检查模型名和 Base URL。',
  server_error: '服务方出错了，请稍后再试。',
  network: '连不上这个地址，请检查 Base URL、网络或代理。',
  timeout: '请求超时，请检查网络或稍后再试。',
  invalid_response: '返回内容不是 OpenAI 兼容格式，请检查 Base URL。',
  encryption_unavailable: '系统加密存储不可用，无法安全保存密钥。',
}

interface ProbeSuccess {
  /** Translation key for a successful test, whose duration replaces `{{ms}}`. `warning` is a key, too. */
  message: string
  warning?: string
}

export function probeSuccess(
  result: Extract<AgentModelProbeResult | AgentSearchProbeResult, { ok: true }>,
): ProbeSuccess {
  if (!('toolCalls' in result)) return { message: '搜索可用 · {{ms}} ms' }
  if (result.toolCalls) return { message: '连接成功 · {{ms}} ms · 支持工具调用' }
  return {
    message: '连接成功 · {{ms}} ms',
    warning: '模型这次没有调用工具，可能不支持 function calling，Agent 的搜索、笔记等能力会用不了。',
  }
}
