/**
 * Gives the English for counting, exporting and deleting notes, and for a typing hint. The hint
 * carries code tags in both key and value, so whatever shows it has to interpret them, or they
 * appear as plain characters. The two keys for a number of notes, with and without 共, lead to the
 * same English: 12 gives “12 notes” for either.
 */
export const notes: Record<string, string> = {
  '输入 <code>#</code> + 空格 → 一级标题': 'Type <code>#</code> + space for a heading 1',
  '删除 {{count}} 条笔记？': 'Delete {{count}} notes?',
  '已导出 {{count}} 篇笔记': 'Exported {{count}} notes',
  '共 {{count}} 篇笔记': '{{count}} notes',
  '{{count}} 篇笔记': '{{count}} notes',
}
