/*
 * Offers the first steps under a second name, without a wrapper.
 */
import { FirstSteps } from '../onboarding/FirstSteps'

export const HomeView = FirstSteps
