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

  // The settings: its model.
  '启用 Nuvra Agent': 'Use Nuvra Agent',
  模型来源: 'Model',
  'Nuvra 云端': 'Nuvra Cloud',
  '开箱即用，无需任何设置。': 'Ready to use, nothing to set up.',
  '自带 Key': 'Your own key',
  '连接你自己的 OpenAI 兼容接口。': 'Connects to an OpenAI-compatible API of yours.',
  '配置读取失败，请重试。': 'The settings of the model couldn’t be read. Try again.',
  '系统加密存储不可用，无法安全保存密钥。': 'This system can’t encrypt, so keys can’t be saved safely.',
  'OpenAI 兼容接口地址。': 'The address of an OpenAI-compatible API.',
  '只加密保存在这台电脑上，不会上传到 Nuvra。': 'Stays encrypted on this computer. Nuvra never gets it.',
  '已保存 {{mask}}': 'Saved: {{mask}}',
  模型: 'Model name',
  '必须支持工具调用（function calling）。': 'Has to support tools (function calling).',
  '例如 gpt-4.1-mini': 'For example gpt-4.1-mini',
  测试连接: 'Test connection',
  网络搜索: 'Web search',
  搜索服务: 'Search service',
  '自带 Key 时不能用 Nuvra 搜索，需要选一个搜索服务并填写 Key。':
    'Nuvra’s search doesn’t come with your own key. Choose a service and enter its key.',
  未选择: 'None',
  'Nuvra 默认（无需密钥）': 'Nuvra (no key needed)',
  '{{name}} API Key': '{{name}} API key',
  '在 {{site}} 申请。': 'Get one at {{site}}.',
  '在 {{site}} 申请；未填写时搜索仍走 Nuvra 后端。': 'Get one at {{site}}. Until then, Nuvra searches.',
  测试: 'Test',

  // What a test of the model or of the search found out.
  '连接成功 · {{ms}} ms · 支持工具调用': 'Connected · {{ms}} ms · Supports tools',
  '连接成功 · {{ms}} ms': 'Connected · {{ms}} ms',
  '搜索可用 · {{ms}} ms': 'Search works · {{ms}} ms',
  '模型这次没有调用工具，可能不支持 function calling，Agent 的搜索、笔记等能力会用不了。':
    'The model called no tool this time. If it can’t, the agent can’t search, use your notes and the like.',
  '还没有填写 API Key。': 'Enter an API key first.',
  '还没有填写模型。': 'Enter the name of a model first.',
  'Base URL 无效，需要以 http:// 或 https:// 开头。':
    'This base URL isn’t valid. It has to begin with http:// or https://.',
  'API Key 无效或已过期。': 'The API key is invalid or has expired.',
  '这个 Key 没有访问权限（可能是地区或权限限制）。':
    'This key has no access, perhaps because of its region or its permissions.',
  '接口地址不存在，请检查 Base URL（通常以 /v1 结尾）。':
    'There is no API at this address. Check the base URL: most end with /v1.',
  '找不到这个模型，或这个 Key 无权使用它。': 'There is no such model, or the key may not use it.',
  '账户余额或额度不足。': 'The account has run out of credit or quota.',
  '请求太频繁，被服务方限流了，请稍后再试。': 'The service is limiting requests. Try again in a moment.',
  '这个模型不支持工具调用（function calling），Nuvra Agent 无法使用。':
    'This model can’t use tools (function calling), so Nuvra Agent can’t work with it.',
  '服务方拒绝了请求，请检查模型名和 Base URL。':
    'The service refused the request. Check the model name and the base URL.',
  '服务方出错了，请稍后再试。': 'The service reported an error. Try again later.',
  '连不上这个地址，请检查 Base URL、网络或代理。':
    'This address can’t be reached. Check the base URL, the network or the proxy.',
  '请求超时，请检查网络或稍后再试。': 'No answer in time. Check the network, or try again later.',
  '返回内容不是 OpenAI 兼容格式，请检查 Base URL。':
    'The answer isn’t OpenAI-compatible. Check the base URL.',

  // The settings: what the agent knows of its user.
  个性化: 'Personalization',
  '正在同步...': 'Syncing…',
  登录后可同步个性化档案: 'Sign in to sync personalization.',
  加载失败: 'Failed to load.',
  等待保存: 'Pending save',
  '保存中...': 'Saving…',
  保存失败: 'Save failed.',
  未变更: 'No changes',
  加载个性化档案失败: 'Failed to load personalization profile.',
  保存个性化档案失败: 'Failed to save personalization profile.',
  加载记忆失败: 'Failed to load memory.',
  保存记忆失败: 'Failed to save memory.',
  清空记忆失败: 'Failed to clear memory.',
  个性化回复: 'Personalized replies',
  '自带 Key 时，个性化只保存在本机，与 Nuvra 云端互不影响。':
    'With your own key, personalization stays on this device, separate from Nuvra Cloud.',
  记忆: 'Memory',
  跨对话记忆: 'Cross-chat Memory',
  '记住你的偏好和项目背景。': 'Remembers your preferences and project context.',
  记忆文件: 'Memory file',
  '例如：用户偏好短、直接、带一点聪明的调侃；正在做 Zorvik/Nuvra。':
    'For example: prefers short, direct answers with a little wit; is building Zorvik/Nuvra.',
  清空记忆: 'Clear Memory',
  了解你: 'Teach Nuvra about yourself',
  '谁影响了你的表达风格？': 'Who shapes your communication style?',
  '列出影响 Nuvra 风格的人、品牌或作品': 'People, brands or works that should shape how Nuvra writes',
  'Nuvra 还应该了解你什么？': 'What else should Nuvra know about you?',
  '例如：我喜欢简洁要点、用比喻、住在北京。':
    'For example: I like short lists and comparisons, and live in Beijing.',
}
