import { existsSync, readFileSync } from 'node:fs'
import { networkInterfaces } from 'node:os'
import type { Network } from '../contract'

export const network: Network = {
  /**
   * The computer counts as online when a route leads out of its own networks over a connected interface.
   * Addresses alone don't tell: those of containers and VPNs stay when the network is gone.
   */
  isOnline() {
    const connected = networkInterfaces()
    return interfacesWithRouteOut(readTable('route'), readTable('ipv6_route')).some(
      name => name in connected && !isTunnel(name),
    )
  },
}

const GATEWAY_FLAG = 0x2
const REJECT_FLAG = 0x200

/**
 * Returns the interfaces with a route out of the computer's own networks, from the system's routing tables
 * for IPv4 and IPv6.
 */
export function interfacesWithRouteOut(ipv4: string[][], ipv6: string[][]): string[] {
  const routes = [
    ...ipv4.map(([name, target, , flags, , , , mask]) => ({ name, flags, reach: `${target}${mask}` })),
    ...ipv6.map(([, prefixLength, , , , , , , flags, name]) => ({ name, flags, reach: prefixLength })),
  ]
  return routes.flatMap(({ name = '', flags = '', reach = '' }) => {
    const bits = Number.parseInt(flags, 16)
    const leadsOut = /^0+$/.test(reach) || bits & GATEWAY_FLAG
    return leadsOut && !(bits & REJECT_FLAG) ? name : []
  })
}

function readTable(name: string): string[][] {
  const lines = readSystemFile(`/proc/net/${name}`).split('\n')
  return lines.map(line => line.trim().split(/\s+/))
}

/**
 * Whether an interface is a tunnel, as of a VPN. A tunnel exists as long as its program wants, even if the
 * network below it is gone.
 */
function isTunnel(name: string): boolean {
  const hasNoLinkLayer = readSystemFile(`/sys/class/net/${name}/type`).trim() === '65534'
  // Leave out mobile modems: they have no link layer either, but unlike a tunnel they belong to a device.
  return hasNoLinkLayer && !existsSync(`/sys/class/net/${name}/device`)
}

/**
 * Reads a file of the system. Empty when it doesn't exist: protocols can be switched off, and interfaces can
 * disappear at any time.
 */
function readSystemFile(file: string): string {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return ''
  }
}
