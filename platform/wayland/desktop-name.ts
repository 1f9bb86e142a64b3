/** Whether the desktop is GNOME or based on it: such desktops have GNOME among their names. */
export function isGnome(): boolean {
  return /\bGNOME\b/.test(process.env.XDG_CURRENT_DESKTOP ?? '')
}

export function isKde(): boolean {
  return /\bKDE\b/.test(process.env.XDG_CURRENT_DESKTOP ?? '')
}
