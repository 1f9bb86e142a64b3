/**
 * Gives the English for a search that opens several sources at once, and for saving an excerpt
 * from a web page as a note. The Chinese text about the limit uses its count twice, the English
 * only once, which works because both places take the same value: with 8 it reads “Opened the
 * first 8 sources, the most allowed at once.” Two keys speak of having no sources switched on;
 * they differ in wording, so both entries are needed.
 */
export const dealer: Record<string, string> = {
  '没有识别到内容，无法搜索': 'Nothing was heard to search for.',
  '没有启用的并行搜索来源，请前往设置开启': 'No search sources are switched on. Choose some in Settings.',
  '没有启用的来源，到设置中添加': 'No sources are switched on. Add some in Settings.',
  无法打开默认浏览器: 'Your browser could not be opened.',
  无法打开并行搜索: 'The search workspace could not be opened.',
  来自网页的摘录: 'Excerpt from a web page',
  保存到笔记失败: 'The note could not be saved.',
  '已在浏览器打开 {{count}} 个来源': 'Opened {{count}} sources in your browser',
  '最多同时打开 {{count}} 个来源，已打开前 {{count}} 个':
    'Opened the first {{count}} sources, the most allowed at once.',
}
