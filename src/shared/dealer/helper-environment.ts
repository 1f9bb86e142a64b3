/** What the application tells the process that shows outside sites. Any of it makes a start one of that process. */
export const DEALER_HELPER_ENV = {
  SOCKET: 'NUV_DEALER_HELPER_SOCKET',
  PARENT_PID: 'NUV_DEALER_HELPER_PARENT_PID',
  /** Before the first snapshot: a light window in the dark would dazzle. */
  THEME: 'NUV_DEALER_HELPER_THEME',
} as const

/** For tests: origins of sites and filter lists, each with the origin that answers in its place. */
export function readDealerStandIns(env: Record<string, string | undefined>): Record<string, string> {
  return JSON.parse(env.NUV_DEALER_STAND_INS ?? '{}')
}
