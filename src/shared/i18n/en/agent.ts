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

  // The conversation.
  '登录后使用 Nuvra Agent': 'Sign in to use Nuvra Agent',
  '新的一页。说事。': 'A fresh page. What do you need?',
  '接着说…': 'Go on…',
  '思考中…': 'Thinking…',
  思考: 'Thoughts',
  回答操作: 'Answer actions',
  复制为文本: 'Copy as text',
  生成图片: 'Save as picture',
  显示消息记录: 'Show chats',
  '{{tools}} 个工具 · {{steps}} 步': 'Tools: {{tools}} · Steps: {{steps}}',
  '子 Agent': 'Sub-agent',
  正在执行: 'Running',
  执行完成: 'Done',
  执行失败: 'Failed',

  // What the agent asks.
  '需要你的回答。': 'needs your answer.',
  'Nuvra Agent 需要你的回答。': 'Nuvra Agent needs your answer.',
  需要你回答: 'Your answer is needed',
  输入你的回答: 'Type your answer',
  提交回答: 'Send answer',

  // What the agent does.
  搜索网页: 'Search the web',
  抓取网页: 'Read a web page',
  运行命令: 'Run a command',
  读取文件: 'Read files',
  列出文件: 'List files',
  搜索文件: 'Search files',
  搜索内容: 'Search in files',
  查找文件: 'Find files',
  写入文件: 'Write a file',
  应用修改: 'Apply changes',
  'Git 状态': 'Git status',
  'Git 差异': 'Git diff',
  列出笔记: 'List notes',
  读取笔记: 'Read a note',
  搜索笔记: 'Search notes',
  创建笔记: 'Create a note',
  修改笔记: 'Edit a note',
  读取设置: 'Read settings',
  修改设置: 'Change settings',

  // What can go wrong.
  '这个对话还在回复中，请稍后再试。': 'This chat is still being answered. Try again in a moment.',
  'Nuvra Agent 已关闭，请重新打开 Nuvra。': 'Nuvra Agent has ended. Open Nuvra again.',
  'Nuvra Agent 没有返回内容，请重试。': 'Nuvra Agent had no answer. Try again.',
  'AI 服务暂时不可用，请稍后重试。': 'The AI service isn’t available right now. Try again later.',
  '登录已过期，请重新登录。': 'You have been signed out. Sign in again.',
  '请求太频繁，请稍后再试。': 'Too many requests. Try again in a moment.',
  '没能及时完成，请重试。': 'That took too long. Try again.',
  'AI 没有及时回应，请重试。': 'The AI didn’t answer in time. Try again.',
  '网络连接失败，请检查网络后重试。': 'No connection. Check your network and try again.',
  '发送失败，请重试。': 'The message couldn’t be sent. Try again.',
  '对话加载失败，请重试。': 'The chat couldn’t be loaded. Try again.',
  '删除失败，请重试。': 'The chat couldn’t be deleted. Try again.',
  '重命名失败，请重试。': 'The chat couldn’t be renamed. Try again.',
  '设置未保存，请重试。': 'The setting wasn’t saved. Try again.',
  '回答未提交，请重试。': 'Your answer wasn’t sent. Try again.',
  '自己的 API 还没配置完整，请在「设置 › Nuvra Agent」里填写 Base URL、API Key 和模型。':
    'Your own API isn’t set up yet. Enter its base URL, API key and model in Settings › Nuvra Agent.',
  'API Key 无法读取，请在「设置 › Nuvra Agent」里重新填写。':
    'Your API key can’t be read. Enter it again in Settings › Nuvra Agent.',
  '你的 API Key 无效或已过期，请在「设置 › Nuvra Agent」里检查。':
    'Your API key is invalid or has expired. Check it in Settings › Nuvra Agent.',
  '找不到你配置的模型，请在「设置 › Nuvra Agent」里检查模型名。':
    'Your model wasn’t found. Check its name in Settings › Nuvra Agent.',
  '你的 API 账户余额或额度不足。': 'Your API account has run out of credit or quota.',
  '你的 API 服务限流了，请稍后再试。': 'Your API service is limiting requests. Try again in a moment.',
  '你配置的模型不支持工具调用，请换一个支持 function calling 的模型。':
    'Your model can’t use tools. Choose one that supports function calling.',
  '连不上你配置的 API 地址，请检查网络、代理或 Base URL。':
    'Your API can’t be reached. Check the network, the proxy or the base URL.',
  '你的 API 服务返回错误，请稍后重试或检查配置。':
    'Your API service reported an error. Try again later, or check its settings.',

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
