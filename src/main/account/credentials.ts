/** Exactly one "@", and behind it a full stop with something on both sides. */
const EMAIL_FORM = /^[^\s@]+@[^\s@]+\.[^\s@]+$/
const LONGEST_EMAIL = 255

/** The address as it is sent and kept; null when it can't be one. */
export function normalizeAuthEmail(input: unknown): string | null {
  const email = typeof input === 'string' ? input.trim() : ''
  return email.length <= LONGEST_EMAIL && EMAIL_FORM.test(email) ? email : null
}

/** Passwords are taken as typed, blanks included. */
export function validateAuthPassword(input: unknown): input is string {
  return typeof input === 'string' && input.length >= 8 && input.length <= 128
}
