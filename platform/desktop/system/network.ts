import { networkInterfaces } from 'node:os'
import type { Network } from '../contract'

export const network: Network = {
  /** With an address of its own on any network the machine counts as online; link-local ones lead nowhere. */
  isOnline: () =>
    Object.values(networkInterfaces())
      .flatMap(addresses => addresses ?? [])
      .some(({ internal, address }) => !internal && !/^(fe80:|169\.254\.)/i.test(address)),
}
