import { expect, test } from 'vitest'
import { interfacesWithRouteOut } from './network'

const columns = (line: string) => line.split(' ')
const atHome = columns('wlan0 0001A8C0 00000000 0001 0 0 600 00FFFFFF 0 0 0')
const byRouter = columns('wlan0 00000000 0101A8C0 0003 0 0 600 00000000 0 0 0')
const byModem = columns('ppp0 00000000 00000000 0001 0 0 700 00000000 0 0 0')
const toContainers = columns('docker0 000011AC 00000000 0001 0 0 0 0000FFFF 0 0 0')
const toServerOfVpn = columns('wlan0 076433C6 0101A8C0 0007 0 0 0 FFFFFFFF 0 0 0')

const zero = '0'.repeat(32)
const byRouter6 = columns(`${zero} 00 ${zero} 00 ${'fe8'.padEnd(32, '0')} 00000400 9 0 00000003 eth0`)
const refused6 = columns(`${zero} 00 ${zero} 00 ${zero} ffffffff 1 0 00200200 lo`)

test.each([
  ['containers and a network without a router', [atHome, toContainers], [refused6], []],
  ['a router', [byRouter, atHome], [], ['wlan0']],
  ['a modem', [byModem], [], ['ppp0']],
  ['a VPN that took the place of the router', [toServerOfVpn, toContainers], [], ['wlan0']],
  ['the newer protocol alone', [], [byRouter6, refused6], ['eth0']],
])('with %s, only the interfaces that lead to the internet are found', (_, ipv4, ipv6, interfaces) =>
  expect(interfacesWithRouteOut(ipv4, ipv6)).toEqual(interfaces),
)
