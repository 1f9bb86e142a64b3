import type { Dispatcher } from 'undici'

const PROXY_VARIABLES = ['http_proxy', 'https_proxy', 'HTTP_PROXY', 'HTTPS_PROXY']

let proxy: Dispatcher | undefined

/**
 * For services that the user reaches with keys of their own. Node goes straight to them, but where the system names a
 * proxy there may be no other way. What runs on this computer needs none.
 */
export const agentNetFetch: typeof fetch = async (address, request) => {
  if (!PROXY_VARIABLES.some(name => process.env[name])) return fetch(address, request)
  const { EnvHttpProxyAgent, fetch: fetchBy } = await import('undici')
  const { no_proxy, NO_PROXY = '' } = process.env
  proxy ??= new EnvHttpProxyAgent({ noProxy: `localhost,127.0.0.1,[::1],${no_proxy ?? NO_PROXY}` })
  const send = fetchBy as unknown as (address: unknown, request: object) => Promise<Response>
  return send(address, { ...request, dispatcher: proxy })
}
