export const dealer: Record<string, string> = {
  关闭全部: 'Close All',
  '已在浏览器打开 {{count}} 个来源': 'Opened {{count}} sources in your browser',
  '最多同时打开 {{count}} 个来源，已打开前 {{count}} 个':
    'Opened the first {{count}} sources, the most allowed at once.',
}
