/** The owner of the to-dos in the demo workspace. */
export const DEMO_OWNER = 'nuvra-demo'
export const DEMO_EMAIL = 'demo@nuvra.example'

const DAY_MS = 86_400_000

/** The time a number of days later; earlier when negative, and days may be fractions. */
export function isoAfterDays(baseMs: number, days: number): string {
  return new Date(baseMs + days * DAY_MS).toISOString()
}
