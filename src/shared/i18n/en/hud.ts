/** What the HUD says of a dictation. */
export const hud: Record<string, string> = {
  正在听取: 'Listening',
  正在转写: 'Transcribing',
  正在整理: 'Organizing',
  正在修正: 'Correcting',
  正在输入: 'Typing',
  未识别到内容: 'No content recognized',
  会话异常中断: 'Session interrupted unexpectedly',
  'AI 整理失败': 'AI cleanup failed',
  '帮我写 · 改写选区': 'Help me write · Rewrite selection',
  '帮我写 · 描述要写的内容': 'Help me write · Describe what to write',
  正在识别指令: 'Recognizing the command',
  'AI 写作中…': 'Writing…',
  替换选区: 'Replacing selection',
  未识别到指令: 'No command recognized',
  'AI 写作失败': 'Writing failed',
  '我们遇到了一些问题，请重试。': 'We ran into a problem. Try again.',

  '{{problem}}。{{words}}': '{{problem}}. {{words}}',
  内容已插入: 'Your words were inserted.',
  内容已存入笔记: 'Your words are in a note.',
  内容已保存到历史: 'Your words are in the history.',

  完成听写: 'Finish dictation',
  重试整理: 'Retry cleanup',
  录音即将结束: 'Ending soon',
  '还剩 {{seconds}} 秒': '{{seconds}} seconds left',
  手表麦克风: 'Watch microphone',

  存为笔记: 'Save as note',
  翻译: 'Translate',
  未配置: 'Not set',
}
