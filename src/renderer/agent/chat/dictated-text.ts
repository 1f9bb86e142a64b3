/** A draft with what was dictated behind it. Words of a Latin script go on in the line. */
export function appendDictatedText(draft: string, dictated: string): string {
  const text = dictated.trim()
  if (!text) return draft
  if (!draft.trim()) return text
  const before = draft.trimEnd()
  const isOneLine = /[\p{Script=Latin}\p{N}]$/u.test(before) && /^[\p{Script=Latin}\p{N}]/u.test(text)
  return `${before}${isOneLine ? ' ' : '\n'}${text}`
}
