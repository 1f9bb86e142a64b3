import type { UserSettings } from './schema'
import { CURRENT_ONBOARDING_VERSION } from './vocabulary'

/** Whether the first-run setup has to come first: for a new user, and for everybody once when it has become another. */
export function needsSetup({
  setupCompleted,
  onboardingVersion,
}: Pick<UserSettings, 'setupCompleted' | 'onboardingVersion'>): boolean {
  return !setupCompleted || onboardingVersion < CURRENT_ONBOARDING_VERSION
}

export function withSetupCompleted(settings: UserSettings): UserSettings {
  return {
    ...settings,
    setupCompleted: true,
    tosAccepted: true,
    onboardingVersion: CURRENT_ONBOARDING_VERSION,
  }
}
