// Keeps the agent's `web_fetch` away from this computer and its network. The model chooses the addresses to
// fetch, and web pages can tell the model which ones.
import type { LookupAddress } from 'node:dns'
import { IPv4, IPv6 } from 'ipaddr.js'
import { LocalWebToolError } from './local-web-tool-error'

const NON_PUBLIC_IPV4_RANGES = [
  '0.0.0.0/8',
  '10.0.0.0/8',
  '100.64.0.0/10',
  '127.0.0.0/8',
  '169.254.0.0/16',
  '172.16.0.0/12',
  '192.0.0.0/24',
  '192.0.2.0/24',
  '192.88.99.0/24',
  '192.168.0.0/16',
  '198.51.100.0/24',
  '203.0.113.0/24',
  '224.0.0.0/4',
  '240.0.0.0/4',
].map(range => IPv4.parseCIDR(range))

const PUBLIC_IPV6_RANGE = IPv6.parseCIDR('2000::/3')
const NON_PUBLIC_IPV6_RANGES = ['2001::/23', '2001:db8::/32', '3fff::/20'].map(range => IPv6.parseCIDR(range))

/** IPv6 ranges whose addresses lead to an IPv4 address, which they contain from byte `offset` on. */
const IPV4_CARRIERS = [
  { range: IPv6.parseCIDR('::ffff:0:0/96'), offset: 12 },
  { range: IPv6.parseCIDR('64:ff9b::/96'), offset: 12 },
  { range: IPv6.parseCIDR('2002::/16'), offset: 2 },
]

/** Matches the obsolete notation `::1.2.3.4`, which is refused: the parser takes it for `::ffff:1.2.3.4`. */
const OBSOLETE_IPV6 = /^::\d+\./

export function isPublicAddress(text: string): boolean {
  if (IPv4.isValidFourPartDecimal(text)) return isPublicIpv4(IPv4.parse(text))
  return IPv6.isValid(text) && !OBSOLETE_IPV6.test(text) && isPublicIpv6(IPv6.parse(text))
}

const isPublicIpv4 = (address: IPv4) => !NON_PUBLIC_IPV4_RANGES.some(range => address.match(range))

function isPublicIpv6(address: IPv6): boolean {
  const carrier = IPV4_CARRIERS.find(({ range }) => address.match(range))
  if (carrier) {
    return isPublicIpv4(new IPv4(address.toByteArray().slice(carrier.offset, carrier.offset + 4)))
  }
  return address.match(PUBLIC_IPV6_RANGE) && !NON_PUBLIC_IPV6_RANGES.some(range => address.match(range))
}

const LOCAL_NAME = /(^|\.)localhost$|\.(local|internal)$/

export function assertFetchableUrl({ protocol, username, password, hostname }: URL): void {
  if (protocol !== 'http:' && protocol !== 'https:') {
    throw new LocalWebToolError('bad_url', 'web_fetch only supports http and https URLs')
  }
  if (username || password) {
    throw new LocalWebToolError('bad_url', 'URLs with credentials are not allowed')
  }
  // IP addresses in unusual notations need no check here: the URL parser has already converted them.
  const host = hostname.toLowerCase().replace(/^\[|\]$|\.$/g, '')
  const isNumber = IPv4.isValid(host) || IPv6.isValid(host)
  if (!host || LOCAL_NAME.test(host) || (isNumber && !isPublicAddress(host))) throw blockedAddress(hostname)
}

export type LookUpHost = (host: string) => Promise<LookupAddress[]>

/**
 * Looks up a host. A host with any address that isn't public is refused, since the connection may use each of
 * them.
 */
export async function resolvePublicAddresses(host: string, lookUp: LookUpHost): Promise<LookupAddress[]> {
  const addresses = await lookUp(host).catch(error => {
    throw new LocalWebToolError('dns_failed', `DNS resolution failed for ${host}: ${error.message}`)
  })
  if (addresses.length === 0) {
    throw new LocalWebToolError('dns_failed', `DNS resolution returned no address for ${host}`)
  }
  if (!addresses.every(({ address }) => isPublicAddress(address))) throw blockedAddress(host)
  return addresses
}

const blockedAddress = (host: string) =>
  new LocalWebToolError('blocked_address', `Refusing to fetch a non-public network address: ${host}`)
