/** Texts of the settings for speech recognition. */
export const speech: Record<string, string> = {
  语言: 'Language',
  识别语言: 'Spoken language',
  '自动检测听不准时，请选择你说的语言。': 'Choose yours where auto detect gets it wrong.',
  翻译目标语言: 'Translation language',
  '按翻译快捷键时，译成这种语言再插入。': 'The translation shortcut inserts what you say in this language.',
  识别场景: 'Recognition scene',
  '按你的行业加载专业词库，术语更容易识别对。':
    'Adds the vocabulary of your field, so that its terms are recognized.',

  '语音模型已下载 {{percent}}%，完成后文字会出现在历史里':
    'Speech model {{percent}}% downloaded. Your text will be in the history',
  '语音模型即将就绪，文字稍后会出现在历史里': 'Speech model nearly ready. Your text will be in the history',
  '录音已保存，请在设置中下载语音模型': 'Your sound is kept. Get the speech model in the settings',
  '语音模型已就绪，{{count}} 次听写的文字已存入历史':
    'Speech model ready. {{count}} texts are in the history',
  '录音已保存，语音模型就绪后会补上文字。':
    'The sound is kept. The text follows when the speech model is ready.',

  标点设置: 'Punctuation',
  添加完整标点: 'Full punctuation',
  '今天下午开会吗？我们三点碰头。': 'Are we meeting today? At three.',
  结尾不加句号: 'No trailing period',
  '今天下午开会吗？我们三点碰头': 'Are we meeting today? At three',
  空格代替标点: 'Spaces instead of punctuation',
  '今天下午开会吗 我们三点碰头': 'Are we meeting today At three',
  不加标点: 'No punctuation',
  今天下午开会吗我们三点碰头: 'Are we meeting today at three',

  麦克风与录音: 'Microphone & recording',
  输入设备: 'Input device',
  系统默认: 'System default',
  录音时静音: 'Mute while recording',
  '避免录入系统声音。': 'Keeps the system’s sound out.',
  录音提示音: 'Recording sound cue',
  麦克风测试: 'Microphone test',
  测试麦克风: 'Test microphone',
  停止测试: 'Stop test',
  '无法访问麦克风，请检查系统权限。': 'Unable to access the microphone. Check system permissions.',
  '最高峰值: {{percent}}%': 'Highest peak: {{percent}}%',
  '太安静 — 请靠近麦克风说话': 'Too quiet — move closer to the microphone',
  '音量过大 — 请远离麦克风': 'Too loud — move away from the microphone',
  音量正常: 'Volume looks good',
  '峰值 {{percent}}%': 'Peak {{percent}}%',

  选中文本时自动进入帮我写: 'Rewrite selected text automatically',
  '按语音输入键时若已选中文字，自动改写选区；未选文字时说完按动作键起草内容。':
    'Dictating over selected text rewrites it. Without a selection, the action key drafts a text.',

  静默模式: 'Silent mode',
  启用静默模式: 'Enable silent mode',
  '在这些应用中，Nuvra 的快捷键不起作用。': 'Nuvra’s shortcuts do nothing in these apps.',
  '还没有静默应用。': 'No silent apps yet.',
  听写后自动发送: 'Auto-send after dictation',
  启用自动发送: 'Enable auto-send',
  '在这些应用中，听写的文字插入后自动按下回车键。': 'Presses Enter in these apps once your words are there.',
  '还没有自动发送的应用。': 'No auto-send apps yet.',
  未安装: 'Not installed',
  搜索已安装应用: 'Search installed apps',
  '正在读取已安装应用...': 'Loading installed apps…',
  没有找到已安装的应用: 'No installed apps found',
  '读取应用列表失败，请稍后重试。': 'The apps can’t be listed. Please try again later.',

  // Texts about the speech model of a language.
  '这台电脑听得懂：{{language}}': 'This computer understands {{language}}.',
  '听懂它需要语音模型：{{language}}': 'This computer needs a speech model to understand {{language}}.',
  '正在下载语音模型：{{language}}。现在就可以说话，文字随后就到。':
    'The speech model for {{language}} is downloading. You can already dictate: the text follows.',
  '语音模型马上就好：{{language}}': 'The speech model for {{language}} is almost ready.',
  '语音模型的下载已停止：{{language}}': 'The download of the speech model for {{language}} is stopped.',
  '这台电脑还听不懂：{{language}}。请选择另一种你说的语言。':
    'This computer does not understand {{language}} yet. Choose another language that you speak.',
  '语音模型没能下载，请检查网络连接。': 'The speech model could not be downloaded. Check your network.',
  '磁盘空间不足，语音模型需要 {{size}}。': 'The disk is too full: the speech model needs {{size}}.',
  '下载的语音模型已损坏，请重新下载。': 'The speech model came damaged. Download it again.',
  '服务器现在不提供这个语音模型，请稍后重试。':
    'The server does not offer this speech model right now. Try again later.',
  模型许可: 'Licence',
  '下载 {{size}}': 'Download {{size}}',
  继续下载: 'Resume',
  语音模型的下载: 'Speech model',
}
