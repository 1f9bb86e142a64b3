import { lookup } from 'node:dns/promises'
import http, { type IncomingMessage } from 'node:http'
import https from 'node:https'
import type { LookupFunction } from 'node:net'
import { pipeline, type Readable } from 'node:stream'
import { createBrotliDecompress, createGunzip, createInflate } from 'node:zlib'
import { assertFetchableUrl, type LookUpHost, resolvePublicAddresses } from './public-address'

export interface PageResponse {
  status: number
  headers: { 'content-type'?: string; location?: string }
  /**
   * The decompressed response. A caller that doesn't read it to the end has to destroy it, which closes the
   * connection.
   */
  body: Readable
}

interface PageTransportRequest {
  headers: Record<string, string>
  signal: AbortSignal
}

/** Sends one request and doesn't follow redirects. */
export type PageTransport = (address: URL, request: PageTransportRequest) => Promise<PageResponse>

const lookUpAll: LookUpHost = host => lookup(host, { all: true, verbatim: true })

/** Creates a transport that connects to public addresses only. */
export function createPageTransport(lookUp = lookUpAll): PageTransport {
  // The connection itself uses this lookup, so the host name can't resolve to another address after the
  // check.
  const lookUpPublic: LookupFunction = (host, { all }, answer) => {
    resolvePublicAddresses(host, lookUp).then(
      addresses =>
        all ? answer(null, addresses) : answer(null, addresses[0]!.address, addresses[0]!.family),
      error => answer(error, []),
    )
  }
  return async (address, request) => {
    // An IP address in the URL is never looked up, so it is checked here.
    assertFetchableUrl(address)
    return requestPage(address, request, lookUpPublic)
  }
}

/** Sends a request without checking whether its address is public. `lookup` resolves the host name. */
export async function requestPage(
  address: URL,
  { headers, signal }: PageTransportRequest,
  lookup?: LookupFunction,
): Promise<PageResponse> {
  const { request } = address.protocol === 'https:' ? https : http
  const response = await new Promise<IncomingMessage>((resolve, reject) => {
    const options = {
      agent: false,
      headers: { ...headers, 'Accept-Encoding': 'gzip, deflate, br' },
      lookup,
      signal,
    }
    request(address, options, resolve)
      .on('error', reject)
      // Fail if the connection closes without a response or an error, as after a switch of the protocol.
      .on('close', () => reject(new Error('No response')))
      .end()
  })
  return { status: response.statusCode!, headers: response.headers, body: decode(response) }
}

const DECODERS = new Map<string | undefined, () => NodeJS.ReadWriteStream & Readable>([
  ['gzip', createGunzip],
  ['x-gzip', createGunzip],
  ['deflate', createInflate],
  ['br', createBrotliDecompress],
])

function decode(response: IncomingMessage): Readable {
  const createDecoder = DECODERS.get(response.headers['content-encoding']?.toLowerCase())
  if (!createDecoder) return response
  // Ignore errors here, since the reader of the decompressed stream gets them, too.
  return pipeline(response, createDecoder(), () => {})
}
