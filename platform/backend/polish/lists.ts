const BULLET = /^(\s*)[•·●◦▪–—*+-]\s*(?=\S)/
const NUMBER = /^(\s*)[(（]?(\d{1,3})(?:[.)）]\s+|、\s*)/

/**
 * Turns lines that begin with any kind of bullet or number into a Markdown list. `null` when there are no
 * such lines.
 */
export function asList(text: string): string | null {
  const lines = text.split('\n')
  if (!lines.some(line => BULLET.test(line) || NUMBER.test(line))) return null
  return lines.map(line => line.replace(BULLET, '$1- ').replace(NUMBER, '$1$2. ')).join('\n')
}
