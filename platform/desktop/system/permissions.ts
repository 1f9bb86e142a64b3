import { isInsideWayland } from '../../x11/wayland'
import type { Permissions } from '../contract'

/** Linux desktops ask nobody before a program listens or types; under X11 the session's user may do both. */
export const permissions: Permissions = {
  microphone: () => 'granted',
  requestMicrophone: async () => true,
  isTrustedForAccessibility: () => !isInsideWayland(),
}
