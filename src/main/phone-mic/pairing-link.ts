import { networkInterfaces } from 'node:os'

const LINK_VERSION = '1'

export interface PairingLinkFields {
  desktopId: string
  desktopName: string
  addresses: string[]
  port: number
  fingerprint: string
  code: string
  /** Time at which the pairing code expires, in seconds since the epoch. */
  expiresAt: number
}

/** Builds the link for the QR code. Phones expect exactly this order and form. */
export function buildPhoneMicPairingLink(link: PairingLinkFields): string {
  const query = {
    v: LINK_VERSION,
    id: encodeURIComponent(link.desktopId),
    name: encodeURIComponent(link.desktopName),
    h: privateLanIPv4(link.addresses).map(encodeURIComponent).join(','),
    p: link.port,
    fp: encodeURIComponent(link.fingerprint.toLowerCase()),
    c: encodeURIComponent(link.code),
    exp: Math.trunc(link.expiresAt),
  }
  return `nuv://phone-mic/pair?${Object.entries(query)
    .map(([key, value]) => `${key}=${value}`)
    .join('&')}`
}

/** Returns the addresses at which a device in the same local network can reach this computer. */
export function privateLanIPv4(addresses: string[]): string[] {
  return [...new Set(addresses.map(address => address.trim()))].filter(isPrivateIPv4)
}

export function localLanAddresses(): string[] {
  const all = Object.values(networkInterfaces()).flatMap(addresses => addresses ?? [])
  return privateLanIPv4(
    all.filter(({ family, internal }) => family === 'IPv4' && !internal).map(({ address }) => address),
  )
}

function isPrivateIPv4(address: string): boolean {
  if (!/^\d{1,3}(\.\d{1,3}){3}$/.test(address)) return false
  const parts = address.split('.').map(Number)
  const [first = 0, second = 0] = parts
  if (parts.some(part => part > 255)) return false
  return first === 10 || (first === 172 && second >= 16 && second <= 31) || (first === 192 && second === 168)
}
