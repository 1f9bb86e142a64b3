/** Translation keys of the error messages, by a code that is part of the error's own message. */
const TEXTS: Record<string, string> = {
  phrases_limit_reached: '已达到云端数量上限',
  invalid_group_name: '分组名称不能为空',
  invalid_phrase_text: '常用语内容不能为空',
  'unsupported-platform': '当前平台暂不支持导入系统文本替换',
}

export function phraseErrorText(error: unknown): string {
  const message = error instanceof Error ? error.message : String(error)
  const code = Object.keys(TEXTS).find(code => message.includes(code))
  return code ? TEXTS[code]! : '操作失败，请重试'
}
