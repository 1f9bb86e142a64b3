export const agent: Record<string, string> = {
  'Base URL 必须是 http(s) 地址': 'The base URL must be an http(s) address',
  '自己的 API 还没配置完整：需要 Base URL、API Key 和模型':
    'Your own API isn’t set up yet: it needs a base URL, an API key and a model',
  '系统加密存储不可用，无法安全保存 API Key':
    'This system can’t encrypt, so the API key can’t be saved safely',
  '系统加密存储不可用，无法读取 API Key': 'This system can’t decrypt right now, so the API key can’t be read',
  'API Key 无法解密，请重新填写': 'The API key can’t be decrypted. Enter it again.',

  '未识别到有效内容，已取消发送': 'Nothing was recognised, so nothing was sent',
  '登录后才能使用 Agent': 'Sign in to use the agent',
  'Agent 暂不可用，原文已保存到历史': 'The agent isn’t available. Your words are in the history.',
}
