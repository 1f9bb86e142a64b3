/**
 * Returns the base URL of a model's API. Users also paste the full URL of an endpoint. `null` when the text
 * is no usable URL.
 */
export function normalizeBaseUrl(text: string): string | null {
  const baseUrl = text
    .trim()
    .replace(/\/+$/, '')
    .replace(/\/(chat\/completions|completions|models)$/i, '')
  if (!URL.canParse(baseUrl)) return null
  const { protocol, username, password } = new URL(baseUrl)
  return /^https?:$/.test(protocol) && !username && !password ? baseUrl : null
}
