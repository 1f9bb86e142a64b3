import type { SessionPlatform } from '#shared/dictation/records'

const PLATFORM_NAMES: Partial<Record<NodeJS.Platform, SessionPlatform>> = {
  darwin: 'macos',
  win32: 'windows',
}

/** The desktop systems with manners of their own; every other is "unknown". */
export function platformName(): SessionPlatform {
  return PLATFORM_NAMES[process.platform] ?? 'unknown'
}
