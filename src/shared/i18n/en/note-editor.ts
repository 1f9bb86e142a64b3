/**
 * Gives the English for the empty note editor and its source view; the ellipsis in the first key
 * is one character and part of the match.
 */
export const noteEditor: Record<string, string> = {
  '开始编辑笔记…': 'Start writing…',
  源码: 'Source',
}
