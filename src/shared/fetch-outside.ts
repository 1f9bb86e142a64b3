import type { Dispatcher } from 'undici'

const THIS_COMPUTER = ['localhost', '127.0.0.1', '[::1]']

let proxy: Dispatcher | undefined

/** Node goes straight to an address, but where the system names a proxy there may be no other way. */
export const fetchOutside: typeof fetch = async (address, request) => {
  const { hostname } = new URL(address instanceof Request ? address.url : address)
  const httpProxy = proxyFor('http')
  const httpsProxy = proxyFor('https')
  if (THIS_COMPUTER.includes(hostname) || !(httpProxy || httpsProxy)) return fetch(address, request)
  const { EnvHttpProxyAgent, fetch: fetchBy } = await import('undici')
  proxy ??= new EnvHttpProxyAgent({ httpProxy, httpsProxy })
  const send = fetchBy as unknown as (address: unknown, request: object) => Promise<Response>
  return send(address, { ...request, dispatcher: proxy })
}

/** Many write it without "http://". */
function proxyFor(scheme: 'http' | 'https'): string | undefined {
  const address = process.env[`${scheme}_proxy`] || process.env[`${scheme.toUpperCase()}_PROXY`]
  return address && !address.includes('://') ? `http://${address}` : address
}
