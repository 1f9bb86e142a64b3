/**
 * Environment variables that the application passes to the helper process of the parallel search. A process
 * that has any of them runs as the helper.
 */
export const DEALER_HELPER_ENV = {
  SOCKET: 'NUV_DEALER_HELPER_SOCKET',
  PARENT_PID: 'NUV_DEALER_HELPER_PARENT_PID',
  /** Theme until the first snapshot arrives, so that no light window appears in the dark theme. */
  THEME: 'NUV_DEALER_HELPER_THEME',
} as const

/** For tests: maps origins of sites and filter lists to the origins that answer in their place. */
export function readDealerStandIns(env: Record<string, string | undefined>): Record<string, string> {
  return JSON.parse(env.NUV_DEALER_STAND_INS ?? '{}')
}
