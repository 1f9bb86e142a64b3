/**
 * Maps the Chinese texts about usage statistics to their English translations.
 */
export const statistics: Record<string, string> = {
  '{{count}} 次听写': '{{count}} sessions',
  加载使用统计失败: 'Usage statistics could not be loaded.',
}
