/** The display then belongs to a Wayland desktop, which shows it only the keys that X11 applications get. */
export function isInsideWayland({ WAYLAND_DISPLAY, XDG_SESSION_TYPE } = process.env): boolean {
  return Boolean(WAYLAND_DISPLAY) || XDG_SESSION_TYPE === 'wayland'
}
