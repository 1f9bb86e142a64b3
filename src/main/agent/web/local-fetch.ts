import type { Readable } from 'node:stream'
import type { FetchedPage } from '../tools/environment'
import { LocalWebToolError } from './local-web-tool-error'
import { readHtmlPageInThread } from './page-reader-thread'
import { createPageTransport, type PageResponse, type PageTransport } from './page-transport'
import { assertFetchableUrl } from './public-address'
import { withinTimeLimit } from './within-time-limit'

const LOCAL_FETCH_TIMEOUT_MS = 15_000
const LOCAL_FETCH_MAX_BYTES = 2 * 1024 * 1024
const LOCAL_FETCH_MAX_CHARS = 20_000
const LOCAL_FETCH_MAX_REDIRECTS = 5
const MAX_TITLE_LENGTH = 300

const BROWSER_HEADERS = {
  'User-Agent':
    'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/138.0.0.0 Safari/537.36',
  Accept: 'text/html,application/xhtml+xml,text/plain,application/json;q=0.9,*/*;q=0.5',
  'Accept-Language': 'zh-CN,zh;q=0.9,en;q=0.8',
}

export interface PageRequest {
  url: string
  headers?: Record<string, string>
  signal?: AbortSignal
}

export interface LocalWebFetch {
  fetchPage(request: PageRequest): Promise<FetchedPage>
}

interface LocalWebFetchOptions {
  pageTransport?: PageTransport
  readHtmlPage?: typeof readHtmlPageInThread
  fetchTimeoutMs?: number
}

/** Fetches public web pages from this computer and converts them to text for a model. */
export function createLocalWebFetch({
  pageTransport = createPageTransport(),
  readHtmlPage = readHtmlPageInThread,
  fetchTimeoutMs = LOCAL_FETCH_TIMEOUT_MS,
}: LocalWebFetchOptions = {}): LocalWebFetch {
  return {
    async fetchPage({ url, headers = {}, signal }) {
      if (!URL.canParse(url)) throw new LocalWebToolError('bad_url', `Invalid URL: ${url}`)
      return withinTimeLimit(fetchTimeoutMs, signal, async end => {
        const page = await download(pageTransport, new URL(url), headers, end).catch(error => {
          throw error instanceof LocalWebToolError ? error : new LocalWebToolError('network', error.message)
        })
        const html = isHtml(page) ? await readHtmlPage(page.text, page.address.href, end) : undefined
        const body = html ? html.markdown : page.text.trim()
        const isTooLong = body.length > LOCAL_FETCH_MAX_CHARS
        return {
          status: page.status,
          contentType: html ? 'text/markdown' : page.contentType,
          body: isTooLong ? `${body.slice(0, LOCAL_FETCH_MAX_CHARS)}\n\n…（正文过长，已截断）` : body,
          url,
          finalUrl: page.address.href,
          ...(html?.title && { title: html.title.slice(0, MAX_TITLE_LENGTH) }),
          ...((page.isCut || isTooLong) && { truncated: true }),
          source: 'local',
        }
      })
    },
  }
}

interface Download {
  address: URL
  status: number
  contentType: string
  text: string
  /** The page was longer than the limit, and its end is missing. */
  isCut: boolean
}

async function download(
  transport: PageTransport,
  firstAddress: URL,
  callerHeaders: Record<string, string>,
  signal: AbortSignal,
): Promise<Download> {
  const { address, response } = await followRedirects(transport, firstAddress, callerHeaders, signal)
  const { status, headers, body } = response
  const contentType = headers['content-type'] ?? ''
  if (!isReadable(contentType)) {
    body.destroy()
    throw new LocalWebToolError('unsupported_content', `Unsupported content type: ${contentType}`)
  }
  const { bytes, isCut } = await readBeginning(body)
  return { address, status, contentType, text: decodeText(bytes, contentType), isCut }
}

async function followRedirects(
  transport: PageTransport,
  firstAddress: URL,
  callerHeaders: Record<string, string>,
  signal: AbortSignal,
): Promise<{ address: URL; response: PageResponse }> {
  const headers = new Headers(callerHeaders)
  for (const [name, value] of Object.entries(BROWSER_HEADERS)) headers.set(name, value)
  let sent = Object.fromEntries(headers)
  let address = firstAddress
  for (let redirects = 0; ; redirects++) {
    assertFetchableUrl(address)
    const response = await transport(address, { headers: sent, signal })
    const { location } = response.headers
    if (!location || response.status < 300 || response.status > 399) return { address, response }
    response.body.destroy()
    if (redirects === LOCAL_FETCH_MAX_REDIRECTS) {
      throw new LocalWebToolError('http_error', 'Too many redirects')
    }
    const next = new URL(location, address)
    // Don't send the caller's headers to another site that the requested one redirects to.
    if (next.origin !== address.origin) sent = BROWSER_HEADERS
    address = next
  }
}

const isReadable = (contentType: string) =>
  isHtmlType(contentType) || /^text\/|json|javascript|csv|markdown/i.test(contentType)

/** Whether the content type may be that of a web page. Responses without a type are mostly web pages, too. */
const isHtmlType = (contentType: string) => !contentType || /html|xml/i.test(contentType)

/** Feeds and other documents can have the same content type, so look for HTML elements. */
const isHtml = ({ contentType, text }: Download) =>
  isHtmlType(contentType) && /<(html|body|head|div|p|article)[\s/>]/i.test(text.slice(0, 5000))

async function readBeginning(body: Readable): Promise<{ bytes: Buffer; isCut: boolean }> {
  const chunks: Buffer[] = []
  let length = 0
  for await (const chunk of body) {
    chunks.push(chunk)
    length += chunk.length
    if (length > LOCAL_FETCH_MAX_BYTES) break
  }
  return {
    bytes: Buffer.concat(chunks).subarray(0, LOCAL_FETCH_MAX_BYTES),
    isCut: length > LOCAL_FETCH_MAX_BYTES,
  }
}

function decodeText(bytes: Buffer, contentType: string): string {
  const [, charset = 'utf-8'] =
    /charset\s*=\s*["']?([^\s"';]+)/i.exec(contentType) ??
    /<meta[^>]*\bcharset\s*=\s*["']?([\w-]+)/i.exec(bytes.toString('latin1', 0, 4096)) ??
    []
  try {
    return new TextDecoder(charset).decode(bytes)
  } catch {
    return new TextDecoder().decode(bytes)
  }
}
