/** Users paste the address of an endpoint as well as that of the whole interface. Null when it can't be either. */
export function normalizeBaseUrl(text: string): string | null {
  const baseUrl = text
    .trim()
    .replace(/\/+$/, '')
    .replace(/\/(chat\/completions|completions|models)$/i, '')
  if (!URL.canParse(baseUrl)) return null
  const { protocol, username, password } = new URL(baseUrl)
  return /^https?:$/.test(protocol) && !username && !password ? baseUrl : null
}
