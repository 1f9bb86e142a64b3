export const statistics: Record<string, string> = {
  '{{count}} 次听写': '{{count}} sessions',
}
