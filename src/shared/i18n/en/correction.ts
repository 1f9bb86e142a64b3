/**
 * Gives the English for the states of an AI edit and the reasons it can't start or go on. Three
 * kinds of work, organizing, formatting and correcting, have a pair of texts each: the running one
 * ends in a single ellipsis character, which is part of its key, and the finished one has none. A
 * new kind of work needs both halves of the pair.
 */
export const correction: Record<string, string> = {
  '正在整理…': 'Organizing…',
  '正在格式化…': 'Formatting…',
  '正在修正…': 'Correcting…',
  整理完成: 'Organized',
  格式化完成: 'Formatted',
  修正完成: 'Corrected',
  启动语音改写失败: 'The voice edit could not be started',
  'AI 已转去处理另一段文字': 'AI has gone on to another text',
  请先选中文字: 'Select some text first',
  '正在听写，请先结束': 'A dictation is running. End it first.',
}
