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
  /** Decoded. Whoever doesn't read it to its end destroys it, which ends the connection. */
  body: Readable
}

interface PageTransportRequest {
  headers: Record<string, string>
  signal: AbortSignal
}

/** Follows no redirect. */
export type PageTransport = (address: URL, request: PageTransportRequest) => Promise<PageResponse>

const lookUpAll: LookUpHost = host => lookup(host, { all: true, verbatim: true })

/** Connects to public addresses only. */
export function createPageTransport(lookUp = lookUpAll): PageTransport {
  // The connection itself asks here: a name can't lead elsewhere between the check and the request.
  const lookUpPublic: LookupFunction = (host, { all }, answer) => {
    resolvePublicAddresses(host, lookUp).then(
      addresses =>
        all ? answer(null, addresses) : answer(null, addresses[0]!.address, addresses[0]!.family),
      error => answer(error, []),
    )
  }
  return async (address, request) => {
    // Addresses that are numbers are never looked up.
    assertFetchableUrl(address)
    return requestPage(address, request, lookUpPublic)
  }
}

/** Connects to wherever the look-up leads. */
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
      // A server that wants to speak another protocol gets no answer, and there is no error either.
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
  // Whoever reads the decoded stream hears of its errors there.
  return pipeline(response, createDecoder(), () => {})
}
