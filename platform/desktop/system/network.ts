import { existsSync, readFileSync } from 'node:fs'
import { networkInterfaces } from 'node:os'
import type { Network } from '../contract'

export const network: Network = {
  /**
   * Online is who has a way out over something that is connected. Addresses alone say little: those of containers
   * and VPNs stay when the network goes.
   */
  isOnline() {
    const connected = networkInterfaces()
    return waysOut(readTable('route'), readTable('ipv6_route')).some(
      name => name in connected && !isTunnel(name),
    )
  },
}

const GATEWAY_FLAG = 0x2
const REJECT_FLAG = 0x200

/** The interfaces that lead beyond the networks this machine is part of, from the two route tables of the system. */
export function waysOut(ipv4: string[][], ipv6: string[][]): string[] {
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

/** A tunnel stands as long as its program wants it to, whatever has carried it. */
function isTunnel(name: string): boolean {
  const hasNoLinkLayer = readSystemFile(`/sys/class/net/${name}/type`).trim() === '65534'
  // Mobile modems have none either, but they are devices.
  return hasNoLinkLayer && !existsSync(`/sys/class/net/${name}/device`)
}

/** Empty when there is none: protocols can be switched off, and interfaces go at any moment. */
function readSystemFile(file: string): string {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return ''
  }
}
