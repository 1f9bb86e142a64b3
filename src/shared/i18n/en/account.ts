/** Signing in, and what a user sees of the account. */
export const account: Record<string, string> = {
  演示模式下不可用: 'Not available in demo mode',
  请先登录: 'Sign in first',
  '网络请求失败，请稍后重试': 'The network request failed. Try again later.',
  邮箱格式不正确: 'This is not a valid e-mail address.',
  '密码需要 8–128 个字符': 'A password needs 8–128 characters.',
  请检查输入格式是否正确: 'Check what you have entered.',
  移除设备失败: 'The device could not be removed.',
}
