/** Account name under which the demo workspace stores its to-dos. */
export const DEMO_OWNER = 'nuvra-demo'
export const DEMO_EMAIL = 'demo@nuvra.example'

const DAY_MS = 86_400_000

/** Returns the time that many days after `baseMs`. `days` can be negative or a fraction. */
export function isoAfterDays(baseMs: number, days: number): string {
  return new Date(baseMs + days * DAY_MS).toISOString()
}
