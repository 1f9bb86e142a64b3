import { createReadStream } from 'node:fs'
import { readFile, stat } from 'node:fs/promises'
import path from 'node:path'
import { Readable } from 'node:stream'
import type Protocol from 'devtools-protocol'
import { lookup } from 'mrmime'
import type { SchemeRequest, Unsubscribe, UrlSchemes } from '../contract'
import { EMPTY_ADDRESS, MEDIA_ADDRESS, PAGE_HOST } from './page-scripts'
import { answerOfStandIn, type StandIns } from './stand-ins'

const HTML = { 'Content-Type': 'text/html; charset=utf-8' }

type SchemeHandler = (request: SchemeRequest) => Response | Promise<Response>

/**
 * Answers the requests of pages to the application: for its own page files, and for the URL schemes that it
 * has registered.
 */
export class ApplicationRequests implements UrlSchemes {
  readonly #pageFolder: string
  readonly #standIns: StandIns
  readonly #schemes = new Map<string, SchemeHandler | null>()

  constructor(pageFolder: string, standIns: StandIns = {}) {
    this.#pageFolder = pageFolder
    this.#standIns = standIns
  }

  get schemes(): string[] {
    return [...this.#schemes.keys()]
  }

  register(scheme: string): void {
    this.#schemes.set(scheme, null)
  }

  handle(scheme: string, handler: SchemeHandler): Unsubscribe {
    if (!this.#schemes.has(scheme)) throw new Error(`The scheme "${scheme}" was not registered`)
    this.#schemes.set(scheme, handler)
    return () => this.#schemes.set(scheme, null)
  }

  async fileResponse(request: SchemeRequest, file: string, contentType?: string): Promise<Response> {
    const size = await stat(file).then(
      found => (found.isFile() ? found.size : null),
      () => null,
    )
    if (size === null) return new Response('Not Found', { status: 404 })
    const headers = new Headers({
      'Content-Type': contentType ?? lookup(file) ?? 'application/octet-stream',
      'Accept-Ranges': 'bytes',
    })
    const range = requestedRange(request.headers.get('range'), size)
    if (range === 'unsatisfiable') {
      return new Response(null, { status: 416, headers: { 'Content-Range': `bytes */${size}` } })
    }
    const { start, end } = range ?? { start: 0, end: size - 1 }
    headers.set('Content-Length', String(end - start + 1))
    if (range) headers.set('Content-Range', `bytes ${start}-${end}/${size}`)
    const body = size ? (Readable.toWeb(createReadStream(file, { start, end })) as ReadableStream) : null
    return new Response(body, { status: range ? 206 : 200, headers })
  }

  /**
   * Converts an address with a scheme of the application into one with the host of its pages: the browser
   * shows no documents with a scheme that it doesn't know.
   */
  addressForBrowser(url: string): string {
    return this.#schemes.has(schemeOf(url)) ? MEDIA_ADDRESS + encodeURIComponent(url) : url
  }

  addressFromBrowser(url: string): string {
    return url.startsWith(MEDIA_ADDRESS) ? decodeURIComponent(url.slice(MEDIA_ADDRESS.length)) : url
  }

  /** Answers a page's request; `null` for an address that the application doesn't answer. */
  answer({ url, method, headers }: Protocol.Network.Request): Promise<Response> | null {
    const request = { url, method, headers: new Headers(headers) }
    if (url.startsWith(MEDIA_ADDRESS)) return this.#answerMedia(request)
    if (url === EMPTY_ADDRESS) return Promise.resolve(new Response('<!doctype html>', { headers: HTML }))
    if (url.startsWith(`${PAGE_HOST}/`)) return this.#answerPageFile(new URL(url).pathname)
    if (this.#schemes.has(schemeOf(url))) return this.#answerScheme(request)
    return answerOfStandIn(url, request.headers, this.#standIns)
  }

  async #answerMedia(request: SchemeRequest): Promise<Response> {
    return this.#answerScheme({ ...request, url: this.addressFromBrowser(request.url) })
  }

  async #answerScheme(request: SchemeRequest): Promise<Response> {
    const handler = this.#schemes.get(schemeOf(request.url))
    return handler ? handler(request) : new Response('Not Found', { status: 404 })
  }

  async #answerPageFile(pathname: string): Promise<Response> {
    const file = path.join(this.#pageFolder, path.normalize(decodeURIComponent(pathname)))
    const content = await readFile(file).catch(() => null)
    if (!content) return new Response('Not Found', { status: 404 })
    return new Response(content, { headers: { 'Content-Type': pageContentType(file) } })
  }
}

const schemeOf = (url: string) => url.slice(0, url.indexOf(':'))

function pageContentType(file: string): string {
  const type = lookup(file) ?? 'application/octet-stream'
  return type.startsWith('text/') ? `${type}; charset=utf-8` : type
}

/**
 * The most bytes of a file that are sent for a range without an end. Players request the whole rest of a
 * recording, and a page gets each response as one message: playback would only start once the last minute is
 * there. After a shorter response the player asks again.
 */
const LARGEST_PART = 256 * 1024

/**
 * Returns the part of a file that is to be sent; `null` for the whole file. Supports one range at a time, as
 * players use it.
 */
function requestedRange(
  header: string | null,
  size: number,
): { start: number; end: number } | 'unsatisfiable' | null {
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? []
  if (!from && !to) return null
  const start = from ? Number(from) : Math.max(0, size - Number(to))
  const last = from && to ? Number(to) : start + LARGEST_PART - 1
  const end = Math.min(last, size - 1)
  return start > end || start >= size ? 'unsatisfiable' : { start, end }
}
