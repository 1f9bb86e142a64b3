/** Reads ".exe, .app" as it may be typed, also with the commas of a Chinese keyboard. */
export function parseBlockedExtensions(text: string): string[] {
  return text
    .split(/[,，、]/)
    .map(part => part.trim().toLowerCase())
    .filter(Boolean)
    .map(extension => (extension.startsWith('.') ? extension : `.${extension}`))
}
