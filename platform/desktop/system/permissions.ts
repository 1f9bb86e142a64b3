import type { Permissions } from '../contract'

/** Linux desktops ask nobody before a program listens or types: the session's user may do both. */
export const permissions: Permissions = {
  microphone: () => 'granted',
  requestMicrophone: async () => true,
  isTrustedForAccessibility: () => true,
}
