import type { UserSettings } from './schema'
import { CURRENT_ONBOARDING_VERSION } from './vocabulary'

/** The same setup, with one step more. */
const VERSION_WITH_DESKTOP_STEP = CURRENT_ONBOARDING_VERSION + 1

/** Whether the first-run setup has to come first: for a new user, and for everybody once when it has become another. */
export function needsSetup({
  setupCompleted,
  onboardingVersion,
}: Pick<UserSettings, 'setupCompleted' | 'onboardingVersion'>): boolean {
  return !setupCompleted || onboardingVersion < CURRENT_ONBOARDING_VERSION
}

/** Whether the user has still to hear what the desktop asks, where it does: also after years on another one. */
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
