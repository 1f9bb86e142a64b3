/** Reads a list of file types such as ".exe, .app" as users may type it, also with Chinese commas. */
export function parseBlockedExtensions(text: string): string[] {
  return text
    .split(/[,，、]/)
    .map(part => part.trim().toLowerCase())
    .filter(Boolean)
    .map(extension => (extension.startsWith('.') ? extension : `.${extension}`))
}
