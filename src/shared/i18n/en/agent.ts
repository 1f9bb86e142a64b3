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

  '按住 {{hotkey}} 说话': 'Hold {{hotkey}} to speak',
  展开: 'Expand',
  折叠: 'Collapse',

  '说事，别铺垫。': 'What do you need?',
  发送: 'Send',
  移除附件: 'Remove attachment',
  附件读取失败: 'The attachment couldn’t be read',
  '最多添加 5 个附件': 'You can attach up to 5 files',
  '仅支持文本、代码、Markdown 和 CSV 文件': 'Only text, code, Markdown and CSV files can be attached',
  '单个附件不能超过 100 KB': 'Each file can have up to 100 KB',
  '附件总内容不能超过 9 万字符': 'All files together can have up to 90,000 characters',
  '无法读取附件：': 'This file couldn’t be read: ',
  '附件必须是 UTF-8 文本：': 'This file isn’t UTF-8 text: ',
  推理等级: 'Reasoning effort',

  新对话: 'New chat',
  隐藏消息记录: 'Hide chats',
  '搜索对话…': 'Search chats…',
  未命名对话: 'Untitled chat',
  对话标题: 'Chat title',
  保存标题: 'Save title',
  取消重命名: 'Cancel renaming',
  '删除后不可恢复，确定删除这个对话吗？': 'Delete this chat? This can’t be undone.',
}
