import path from 'node:path'
import type { SessionPlatform } from '#shared/dictation/records'
import { getDesktop } from '../desktop'

/**
 * Returns the icon of the application. Development builds have another one, so that they can't be mistaken
 * for the installed application.
 */
export function appIconPath(): string {
  const { app } = getDesktop()
  return path.join(app.folder('resources'), app.isPackaged ? 'icon.png' : 'icon-dev.png')
}

/**
 * Returns the icon for the tray. macOS colours it by itself, and needs a black one on a transparent
 * background.
 */
export function trayIconPath(platform: SessionPlatform): string {
  const name = platform === 'macos' ? 'trayTemplate.png' : 'tray-icon.png'
  return path.join(getDesktop().app.folder('resources'), name)
}
