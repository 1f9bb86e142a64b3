// Demo mode: rich sample data replaces the user's own workspace, which stays unchanged meanwhile.
import { demoModeFailure } from '../backend/results'
import type { Feature } from '../base/feature'
import { mainState } from '../base/state'
import { createDemoMode, type DemoModeServices } from './demo-mode'

/**
 * Connects demo mode to the app: two requests switch it on and off, and a language change swaps
 * the samples. All three share the lock-protected functions of one `createDemoMode` call.
 */
export function demoFeature(services: DemoModeServices): Feature {
  const { toggleDemoMode, setDemoLocale } = createDemoMode(services)
  return {
    name: 'demonstration',
    requests: {
      debugEnableDemoMode(page) {
        // Compares page objects by identity. While no debug window exists, the right side is
        // `undefined`, so a page can't match and the request fails before any draft is saved.
        if (page !== mainState.debugWindow?.page) throw new Error(demoModeFailure().message)
        return toggleDemoMode(true)
      },
      debugDisableDemoMode: () => toggleDemoMode(false),
    },
    languageChanged: setDemoLocale,
  }
}
