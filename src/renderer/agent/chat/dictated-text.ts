/** Appends a dictated text to a draft: in a new line, but after a space between Latin words or numbers. */
export function appendDictatedText(draft: string, dictated: string): string {
  const text = dictated.trim()
  if (!text) return draft
  if (!draft.trim()) return text
  const before = draft.trimEnd()
  const isOneLine = /[\p{Script=Latin}\p{N}]$/u.test(before) && /^[\p{Script=Latin}\p{N}]/u.test(text)
  return `${before}${isOneLine ? ' ' : '\n'}${text}`
}
