/** Origins that no server answers, each with the origin that answers in its place. */
export type StandIns = Record<string, string>

/**
 * Fetches an address from the origin that stands in for it; `null` when there is none. A page that can't be
 * fetched counts as not found.
 */
export function answerOfStandIn(url: string, headers: Headers, standIns: StandIns): Promise<Response> | null {
  // Ignore addresses that Node can't parse, but that Chromium requests, such as one with a blank in its host.
  if (!URL.canParse(url)) return null
  const { origin, pathname, search } = new URL(url)
  const standIn = standIns[origin]
  return standIn ? fetchPage(standIn + pathname + search, headers.get('accept-language')) : null
}

async function fetchPage(url: string, language: string | null): Promise<Response> {
  try {
    const page = await fetch(url, { headers: language ? { 'Accept-Language': language } : {} })
    const type = page.headers.get('content-type') ?? 'text/html'
    return new Response(await page.arrayBuffer(), { status: page.status, headers: { 'Content-Type': type } })
  } catch {
    return new Response('Not Found', { status: 404 })
  }
}
