import type { ErrorCategory, ErrorSeverity } from '../dictation/records'

export interface ErrorCodeInfo {
  /** The message in Chinese. It is also the key of its English translation. */
  messageZh: string
  category: ErrorCategory
  severity: ErrorSeverity
}

function info(messageZh: string, category: ErrorCategory, severity: ErrorSeverity): ErrorCodeInfo {
  return { messageZh, category, severity }
}

/**
 * Messages for the error codes of the back end and the runtime program. A map, not a record: codes come from
 * outside and may be any text, such as "constructor".
 */
export const ERROR_CODE_MESSAGES: ReadonlyMap<string, ErrorCodeInfo> = new Map(
  Object.entries({
    asr_session_max_length: info('单次录音已达最长时长，请重新开始听写', 'quota', 'terminal'),
    notes_limit_reached: info('笔记数量已达上限', 'quota', 'terminal'),
    phrases_limit_reached: info('常用语数量已达上限', 'quota', 'terminal'),
    polish_rate_limited: info('操作太频繁，请稍后再试', 'rate-limit', 'transient'),
    agent_rate_limited: info('操作太频繁，请稍后再试', 'rate-limit', 'transient'),
    ime_rate_limited: info('操作太频繁，请稍后再试', 'rate-limit', 'transient'),
    realtime_polish_in_progress: info('正在整理中，请稍候', 'rate-limit', 'transient'),
    asr_concurrent_limit: info('其他设备正在使用语音输入，请稍后再试', 'rate-limit', 'transient'),
    concurrent_limit: info('其他设备正在使用语音输入，请稍后再试', 'rate-limit', 'transient'),
    device_busy: info('当前设备正在语音输入，请先结束上一次录音', 'rate-limit', 'transient'),
    login_rate_limited: info('登录尝试过于频繁，请稍后重试', 'rate-limit', 'transient'),
    register_rate_limited: info('注册尝试过于频繁，请稍后重试', 'rate-limit', 'transient'),
    forgot_password_rate_limited: info('请求过于频繁，请稍后重试', 'rate-limit', 'transient'),
    captcha_challenge_rate_limited: info('验证请求过于频繁，请稍后重试', 'rate-limit', 'transient'),
    unauthorized: info('登录已过期，请重新登录', 'auth', 'terminal'),
    invalid_token: info('登录已过期，请重新登录', 'auth', 'terminal'),
    invalid_token_type: info('登录已过期，请重新登录', 'auth', 'terminal'),
    session_expired: info('登录状态已失效，请重新登录 Nuvra', 'auth', 'terminal'),
    device_mismatch: info('当前设备校验未通过，请重新登录', 'auth', 'terminal'),
    invalid_credentials: info('邮箱或密码不正确', 'auth', 'terminal'),
    email_not_verified: info('请先验证邮箱后再使用免费语音输入', 'auth', 'terminal'),
    user_disabled: info('账号已被禁用', 'auth', 'terminal'),
    invalid_user: info('账号无效，请重新登录', 'auth', 'terminal'),
    session_token_expired: info('会话已过期，请重试', 'auth', 'terminal'),
    device_revoked: info('登录状态已失效，请重新登录 Nuvra', 'auth', 'terminal'),
    refresh_revoked: info('登录状态已失效，请重新登录 Nuvra', 'auth', 'terminal'),
    device_not_found: info('设备不存在，请重新登录', 'auth', 'terminal'),
    timeout: info('语音识别超时，请重试', 'connection', 'transient'),
    volc_timeout: info('语音识别超时，请重试', 'connection', 'transient'),
    connection_lost: info('语音识别连接中断', 'connection', 'transient'),
    connection_error: info('语音识别连接异常', 'connection', 'transient'),
    warm_expired: info('语音预连接已过期，请重试', 'connection', 'transient'),
    upstream_timeout: info('AI 服务暂时繁忙，请重试', 'connection', 'transient'),
    mic_busy: info('麦克风正在使用中，请稍后再试', 'config', 'transient'),
    mic_switching: info('麦克风正在切换，请稍后再试', 'config', 'transient'),
    mic_not_found: info('找不到麦克风，请检查输入设备', 'config', 'terminal'),
    mic_muted: info('麦克风已静音', 'config', 'terminal'),
    mic_silent: info('麦克风没有声音输入，请重新连接或更换输入设备', 'config', 'terminal'),
    mic_unavailable: info('无法打开麦克风，请重试或更换输入设备', 'config', 'transient'),
    sound_server_unavailable: info('这台电脑的声音服务没有响应，请检查系统的声音设置', 'config', 'terminal'),
    capture_start_failed: info('录音没能开始，请重试', 'config', 'transient'),
    phone_unavailable: info('手机未连接', 'connection', 'transient'),
    phone_offline: info('在 iPhone 上打开 Nuvra', 'connection', 'transient'),
    phone_busy: info('手机暂时无法录音', 'config', 'transient'),
    phone_mic_denied: info('手机没有麦克风权限', 'config', 'terminal'),
    phone_stopped: info('手机已停止录音', 'connection', 'transient'),
    watch_unavailable: info('手表未连接', 'connection', 'transient'),
    watch_offline: info('在 Apple Watch 上打开 Nuvra', 'connection', 'transient'),
    watch_busy: info('手表暂时无法录音', 'config', 'transient'),
    watch_mic_denied: info('手表没有麦克风权限', 'config', 'terminal'),
    watch_stopped: info('手表已停止录音', 'connection', 'transient'),
    phone_disconnected: info('手机已断开', 'connection', 'transient'),
    content_filtered: info('暂不支持处理该内容，请换个说法重试', 'policy', 'transient'),
    write_length_exceeded: info(
      '请求篇幅超出上限（约 800 字 / 500 英文词），请缩短要求后重试',
      'policy',
      'transient',
    ),
    upstream_error: info('AI 服务暂时繁忙，请重试', 'upstream', 'transient'),
    newapi_error: info('AI 服务暂时繁忙，请重试', 'upstream', 'transient'),
    polish_stream_incomplete: info('AI 服务暂时繁忙，请重试', 'upstream', 'transient'),
    polish_output_truncated: info('生成内容过长被截断，请缩短输入后重试', 'upstream', 'transient'),
    volc_upstream_error: info('语音识别服务暂时不可用', 'upstream', 'transient'),
    server_error: info('语音识别服务暂时不可用', 'upstream', 'transient'),
    protocol_error: info('音频帧格式异常，请联系支持', 'config', 'terminal'),
    volc_protocol_error: info('语音识别协议异常，请重试', 'config', 'transient'),
    polish_request_expired: info('AI 整理请求已过期，请重新开始', 'config', 'terminal'),
    edit_request_expired: info('没能及时完成，请重试', 'config', 'transient'),
    internal_error: info('出错了，请重试', 'generic', 'transient'),
    speech_language_missing: info('这台电脑还听不懂这种语言', 'config', 'terminal'),
    speech_unavailable: info('这台电脑无法识别语音', 'config', 'terminal'),
    polish_needs_language_model: info(
      '这需要语言模型：从 ollama.com 安装 Ollama，再运行 ollama pull gemma3',
      'config',
      'terminal',
    ),
    model_access_refused: info('语言模型不接受这个密钥', 'config', 'terminal'),
    polish_no_effective_content: info('未检测到有效语音内容', 'config', 'transient'),
    asr_session_not_found: info('语音会话不存在，请重新开始', 'config', 'terminal'),
    asr_session_missing: info('语音会话已失效，请重新开始', 'config', 'terminal'),
    asr_transcript_missing: info('未找到识别记录', 'config', 'terminal'),
    invalid_session_id: info('会话标识无效，请重新开始', 'config', 'terminal'),
    email_exists: info('邮箱已被注册', 'config', 'terminal'),
  }),
)

/** Messages for errors whose category is known, but not their code. `generic` is for all others. */
export const ERROR_CATEGORY_MESSAGES: Readonly<Record<ErrorCategory, string>> = {
  quota: '额度已用完',
  'rate-limit': '请求过于频繁，请稍后重试',
  auth: '登录已过期，请重新登录',
  connection: '网络连接异常，请重试',
  upstream: 'AI 服务暂时繁忙，请稍后重试',
  policy: '内容受策略限制，请调整后重试',
  config: '服务暂时不可用，请稍后重试',
  'capsule-drop': '未找到插入目标',
  save: '保存失败，请重试',
  generic: '操作失败，请稍后重试',
}

/** Messages for errors of which only the HTTP status is known. */
export const HTTP_STATUS_ERRORS: ReadonlyMap<number, ErrorCodeInfo> = new Map([
  [401, info('登录已过期，请重新登录', 'auth', 'terminal')],
  [403, info('没有权限', 'auth', 'terminal')],
  [404, info('资源不存在', 'config', 'terminal')],
  [422, info('请求参数无效', 'config', 'terminal')],
  [429, info('请求过于频繁，请稍后重试', 'rate-limit', 'transient')],
  [500, info('服务暂时不可用', 'config', 'transient')],
  [502, info('服务暂时不可用', 'config', 'transient')],
  [503, info('服务暂时不可用', 'config', 'transient')],
  [504, info('请求超时，请重试', 'connection', 'transient')],
])

export function isErrorCategory(text: string): text is ErrorCategory {
  return Object.hasOwn(ERROR_CATEGORY_MESSAGES, text)
}
