export const AUTH_ERROR_MESSAGES: Record<string, string> = {
  /** The sign-in ended when the user closed the question about the data of their former account. */
  unauthenticated: '尚未登录。请登录，并选择如何处理常用语和词典',
  email_not_verified: '邮箱尚未验证，请先检查邮箱',
  invalid_credentials: '邮箱或密码不正确',
  user_not_found: '用户不存在',
  email_already_registered: '该邮箱已被注册',
  email_exists: '该邮箱已被注册',
  network_error: '网络错误，请检查网络连接',
  rate_limited: '操作过于频繁，请稍后再试',
  too_many_requests: '操作过于频繁，请稍后再试',
  invalid_token: '登录已过期，请重新登录',
  refresh_revoked: '登录已过期，请重新登录',
  validation_error: '请检查输入格式是否正确',
  'validation_error:email': '邮箱格式不正确',
  'validation_error:password': '密码格式不正确（需要 8–128 个字符）',
  recaptcha_failed: '安全验证未通过，请重试',
  recaptcha_token_required: '安全验证失败，请重试',
  recaptcha_not_configured: '服务暂时不可用，请稍后重试',
  recaptcha_provider_rejected: '安全验证服务异常，请稍后重试',
  recaptcha_provider_error: '安全验证服务异常，请稍后重试',
  recaptcha_provider_rate_limited: '请求过于频繁，请稍后重试',
  device_revoked: '你已在其他设备登录，此设备已退出',
}

/** Returns the message for a refused account request, before translation. */
export function authErrorMessage(code: string, serverMessage: string): string {
  if (Object.hasOwn(AUTH_ERROR_MESSAGES, code)) return AUTH_ERROR_MESSAGES[code]!
  if (code.startsWith('validation_error:')) return AUTH_ERROR_MESSAGES.validation_error!
  return serverMessage || '操作失败，请稍后重试'
}
