import type { UserSettings } from './schema'

/**
 * Whether the first-run setup has to come first. There is no setup wizard yet, and nothing is stored in its
 * place, so that it will still greet everybody who started without it.
 */
export function needsSetup(_settings: Pick<UserSettings, 'setupCompleted' | 'onboardingVersion'>): boolean {
  return false
}
