/**
 * Gives the English for what the agent says, asks, does and reports, and for its settings. Keys
 * are the Chinese source, so a match depends on each character: '正在同步...' has three dots, '正在重试……'
 * two ellipsis signs. index.ts merges the tables in order, so a key repeated in a later table
 * would replace the wording here. Names in double braces must stay the same on both sides. Limits
 * are plain words and have to agree with the code that enforces them; 9 万 is 9 × 10,000, hence
 * 90,000. Values such as 'needs your answer.' start in lower case because they read as the rest of
 * a sentence.
 */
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
  '回答太长，到这里中断了。说“继续”就会接着写。':
    'The answer was too long and breaks off here. Say “go on” for the rest.',
  '步骤太多，先停在这里。说“继续”就会接着做。':
    'That took many steps, so it stopped here. Say “go on” to continue.',
  '窗口关闭后就停在这里了。说“继续”就会接着做。':
    'It stopped here when its window was closed. Say “go on” to continue.',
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
  '你的 API 服务限流了，请在 {{time}} 之后再试。':
    'Your API service is limiting requests. Try again after {{time}}.',
  '这个对话对模型来说太长了。请开始新的对话，或缩短这条消息。':
    'This chat is too long for the model. Begin a new one, or shorten your message.',
  '你配置的模型不支持工具调用，请换一个支持 function calling 的模型。':
    'Your model can’t use tools. Choose one that supports function calling.',
  '连不上你配置的 API 地址，请检查网络、代理或 Base URL。':
    'Your API can’t be reached. Check the network, the proxy or the base URL.',
  '你的 API 服务返回错误，请稍后重试或检查配置。':
    'Your API service reported an error. Try again later, or check its settings.',

  '按住 {{hotkey}} 说话': 'Hold {{hotkey}} to speak',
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
  '连接你自己的 OpenAI 兼容接口。': 'Any OpenAI-compatible API.',
  '配置读取失败，请重试。': 'The settings of the model couldn’t be read. Try again.',
  '系统加密存储不可用，无法安全保存密钥。': 'This system can’t encrypt, so keys can’t be saved safely.',
  'OpenAI 兼容接口地址。': 'The address of an OpenAI-compatible API.',
  '只加密保存在这台电脑上，不会上传到 Nuvra。': 'Stays on this computer, encrypted.',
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
  加载个性化档案失败: 'Failed to load personalization profile.',
  保存个性化档案失败: 'Failed to save personalization profile.',
  加载记忆失败: 'Failed to load memory.',
  保存记忆失败: 'Failed to save memory.',
  清空记忆失败: 'Failed to clear memory.',
  个性化回复: 'Personalized replies',
  '自带 Key 时，个性化只保存在本机，与 Nuvra 云端互不影响。':
    'With your own key, personalization stays on this device, separate from Nuvra Cloud.',
  记忆: 'Memory',
  跨对话记忆: 'Cross-chat memory',
  '记住你的偏好和项目背景。': 'Remembers your preferences and project context.',
  记忆文件: 'Memory file',
  '例如：用户偏好短、直接、带一点聪明的调侃；正在做 Zorvik/Nuvra。':
    'For example: prefers short, direct answers with a little wit; is building Zorvik/Nuvra.',
  清空记忆: 'Clear memory',
  了解你: 'Teach Nuvra about yourself',
  '谁影响了你的表达风格？': 'Who shapes your communication style?',
  '列出影响 Nuvra 风格的人、品牌或作品': 'People, brands or works that should shape how Nuvra writes',
  'Nuvra 还应该了解你什么？': 'What else should Nuvra know about you?',
  '例如：我喜欢简洁要点、用比喻、住在北京。':
    'For example: I like short lists and comparisons, and live in Beijing.',

  // The start of a conversation, and how dictation stands.
  历史对话: 'Chats',
  '想到什么直接扔过来。': 'Whatever comes to mind.',
  '任务、灵感、吐槽，都收。': 'Tasks, ideas, complaints: all welcome.',
  '今天先干哪件？': 'What comes first today?',
  听写待命: 'Ready to dictate',
  正在准备听写: 'Getting ready',
  正在听写: 'Listening',
  正在插入: 'Inserting',
  '开始 / 结束': 'starts and ends it',
  未设置语音输入快捷键: 'No key is set for voice input',
  '正在重试……': 'Trying again…',
  '会话已过期，请重新录音': 'The dictation is too old. Speak again.',
  '服务繁忙，稍后重试': 'The service is busy. Try again later.',
  重试失败: 'That didn’t work',
  去验证: 'Confirm',
}
