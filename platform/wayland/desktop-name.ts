/** A Wayland desktop says by its name which it is; those that come from GNOME have it among others. */
export function isGnome(): boolean {
  return /\bGNOME\b/.test(process.env.XDG_CURRENT_DESKTOP ?? '')
}

export function isKde(): boolean {
  return /\bKDE\b/.test(process.env.XDG_CURRENT_DESKTOP ?? '')
}
