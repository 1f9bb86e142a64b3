// Local pages that replace the outside sites in automated tests when `NUV_DEALER_E2E_SOURCES=1` is set. They
// are the same on every machine.
import type { UrlSchemes } from '#desktop/contract'
import { escapeHtml } from '#shared/escape-html'

const SCHEME = 'dealer'
const CARDS = 18

export const hasFixtureSites = (env: NodeJS.ProcessEnv = process.env) => env.NUV_DEALER_E2E_SOURCES === '1'

/** Serves local pages in place of the outside sites. Must be called before the desktop is ready. */
export function installFixtureSites(schemes: UrlSchemes): void {
  schemes.register(SCHEME)
  schemes.handle(SCHEME, ({ url }) => serveDealerE2eFixture(url))
}

/** Returns the page at `dealer://e2e/SITE?q=QUERY`. */
export function serveDealerE2eFixture(address: string): Response {
  const url = new URL(address)
  if (url.host !== 'e2e') return new Response('Not Found', { status: 404 })
  const sourceId = decodeURIComponent(url.pathname.replace(/^\/+/, '')) || 'unknown'
  const query = url.searchParams.get('q') ?? ''
  return new Response(page(sourceId, query), { headers: { 'Content-Type': 'text/html; charset=utf-8' } })
}

function page(sourceId: string, query: string): string {
  const site = escapeHtml(sourceId)
  const words = escapeHtml(query)
  const cards = Array.from(
    { length: CARDS },
    (_, index) =>
      `<article><h2>${site} result ${index + 1}</h2><p>${words} deterministic fixture text ${index + 1}</p></article>`,
  )
  // Escapes `<`, so that the question can't end the script element.
  const record = JSON.stringify({ sourceId, query }).replaceAll('<', '\\u003c')
  return `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<title>${site} e2e</title>
<style>
  body { margin: 0; font: 15px/1.5 system-ui, sans-serif; color: #222; background: #fff; }
  header { position: sticky; top: 0; padding: 12px 20px; background: #f3f3f5; }
  article { margin: 16px 20px; padding: 12px 16px; border: 1px solid #ddd; border-radius: 8px; }
  h1, h2 { margin: 0; font-size: 16px; }
  p { margin: 4px 0 0; }
</style>
</head>
<body data-source="${site}">
<header><h1>${site} e2e</h1><p>${words}</p></header>
${cards.join('\n')}
<script>globalThis.__nuvDealerE2E = ${record}</script>
</body>
</html>`
}
