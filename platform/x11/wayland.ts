/**
 * Whether the X display belongs to a Wayland desktop. Then it only reports keys that are pressed in X11
 * applications.
 */
export function isInsideWayland({ WAYLAND_DISPLAY, XDG_SESSION_TYPE } = process.env): boolean {
  return Boolean(WAYLAND_DISPLAY) || XDG_SESSION_TYPE === 'wayland'
}
