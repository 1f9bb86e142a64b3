/** Whether this is a Wayland desktop, whose X display only reports keys pressed in X11 applications. */
export function isInsideWayland({ WAYLAND_DISPLAY, XDG_SESSION_TYPE } = process.env): boolean {
  return Boolean(WAYLAND_DISPLAY) || XDG_SESSION_TYPE === 'wayland'
}
