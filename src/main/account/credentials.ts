/** Exactly one "@", and behind it a full stop with something on both sides. */
const EMAIL_FORM = /^[^\s@]+@[^\s@]+\.[^\s@]+$/
const LONGEST_EMAIL = 255

/** Trims an e-mail address. `null` when it isn't a valid one. */
export function normalizeAuthEmail(input: unknown): string | null {
  const email = typeof input === 'string' ? input.trim() : ''
  return email.length <= LONGEST_EMAIL && EMAIL_FORM.test(email) ? email : null
}

/** Checks the length of a password. It isn't trimmed: blanks count, too. */
export function validateAuthPassword(input: unknown): input is string {
  return typeof input === 'string' && input.length >= 8 && input.length <= 128
}
