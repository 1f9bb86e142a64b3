import type { Dispatcher } from 'undici'

/** Addresses of HTTP proxies, by the scheme of the requests that go through them. */
export interface Proxies {
  http?: string
  https?: string
}

const THIS_COMPUTER = ['localhost', '127.0.0.1', '[::1]']

/** The proxy dispatcher that was used last. It keeps connections open for the next request. */
let latest: { key: string; dispatcher: Dispatcher } | undefined

/**
 * Like `fetch`, but through the proxies that the environment variables name: Node's own `fetch` ignores them,
 * and some networks have no other way to the internet.
 */
export const fetchOutside: typeof fetch = (address, request) =>
  fetchThrough(environmentProxies(), address, request)

export async function fetchThrough(
  { http, https }: Proxies,
  ...[address, request]: Parameters<typeof fetch>
): Promise<Response> {
  const { hostname } = new URL(address instanceof Request ? address.url : address)
  if (THIS_COMPUTER.includes(hostname) || !(http || https)) return fetch(address, request)
  const { EnvHttpProxyAgent, fetch: fetchBy } = await import('undici')
  const key = `${http} ${https}`
  if (latest?.key !== key) {
    latest = { key, dispatcher: new EnvHttpProxyAgent({ httpProxy: http, httpsProxy: https }) }
  }
  const send = fetchBy as unknown as (address: unknown, request: object) => Promise<Response>
  return send(address, { ...request, dispatcher: latest.dispatcher })
}

export function environmentProxies(): Proxies {
  return { http: proxyFor('http'), https: proxyFor('https') }
}

function proxyFor(scheme: 'http' | 'https'): string | undefined {
  const address = process.env[`${scheme}_proxy`] || process.env[`${scheme.toUpperCase()}_PROXY`]
  // Adds the "http://" that many users leave out in the address of a proxy.
  return address && !address.includes('://') ? `http://${address}` : address
}
