import type { UserSettings } from './schema'
import { CURRENT_ONBOARDING_VERSION } from './vocabulary'

/** Setup version of users who have also done the step about the desktop's permissions. */
const VERSION_WITH_DESKTOP_STEP = CURRENT_ONBOARDING_VERSION + 1

/** Whether to show the first-run setup: to new users, and once to everybody when it has a new version. */
export function needsSetup({
  setupCompleted,
  onboardingVersion,
}: Pick<UserSettings, 'setupCompleted' | 'onboardingVersion'>): boolean {
  return !setupCompleted || onboardingVersion < CURRENT_ONBOARDING_VERSION
}

/**
 * Whether the user hasn't seen the setup's step about the desktop's permissions yet. This can still be so
 * years after the setup, when the user changes to a desktop that asks for them.
 */
export function lacksDesktopStep({ onboardingVersion }: Pick<UserSettings, 'onboardingVersion'>): boolean {
  return onboardingVersion < VERSION_WITH_DESKTOP_STEP
}

export function withSetupCompleted(settings: UserSettings, hadDesktopStep = false): UserSettings {
  return {
    ...settings,
    setupCompleted: true,
    tosAccepted: true,
    onboardingVersion: hadDesktopStep ? VERSION_WITH_DESKTOP_STEP : CURRENT_ONBOARDING_VERSION,
  }
}
