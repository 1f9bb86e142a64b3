import type { SessionPlatform } from '#shared/dictation/records'

const PLATFORM_NAMES: Partial<Record<NodeJS.Platform, SessionPlatform>> = {
  darwin: 'macos',
  win32: 'windows',
}

/**
 * Returns the name of the operating system if the application treats it specially, and "unknown" for all
 * others, such as Linux.
 */
export function platformName(): SessionPlatform {
  return PLATFORM_NAMES[process.platform] ?? 'unknown'
}
