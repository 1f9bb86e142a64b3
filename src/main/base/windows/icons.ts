import path from 'node:path'
import type { SessionPlatform } from '#shared/dictation/records'
import { getDesktop } from '../desktop'

/** Development builds look different, so that nobody takes one for the other. */
export function appIconPath(): string {
  const { app } = getDesktop()
  return path.join(app.folder('resources'), app.isPackaged ? 'icon.png' : 'icon-dev.png')
}

/** macOS tints its own: black on clear. */
export function trayIconPath(platform: SessionPlatform): string {
  const name = platform === 'macos' ? 'trayTemplate.png' : 'tray-icon.png'
  return path.join(getDesktop().app.folder('resources'), name)
}
