import type { Call } from '../http/routes'

export type Bilingual = { zh: string; en: string }

export const languageOf = ({ headers }: Call): 'zh' | 'en' =>
  /^\s*zh/i.test(headers['accept-language'] ?? 'zh') ? 'zh' : 'en'

const escapes: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }
export const escapeHtml = (text: string) => text.replace(/[&<>"]/g, character => escapes[character]!)

export function page(call: Call, title: Bilingual, content: string): string {
  const language = languageOf(call)
  return `<!doctype html>
<html lang="${language}">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${escapeHtml(title[language])}</title>
<style>
  :root { color-scheme: light dark; font: 16px/1.6 system-ui, sans-serif }
  body { max-width: 40rem; margin: 3rem auto; padding: 0 1.5rem }
  button, input { font: inherit; padding: .5rem 1rem }
</style>
<h1>${escapeHtml(title[language])}</h1>
${content}
</html>`
}
