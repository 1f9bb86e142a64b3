// Writes and reads the command in a desktop entry: its line `Exec`.

const quote = (word: string) => `"${word.replace(/["`$\\]/g, '\\$&').replaceAll('%', '%%')}"`
const unquote = (word: string) =>
  word
    .replace(/^"(.*)"$/, '$1')
    .replace(/\\(.)/g, '$1')
    .replaceAll('%%', '%')

const QUOTED_OR_BARE = /"(?:\\.|[^"\\])*"(?!\S)|\S+/g
const PLACE_OF_ADDRESSES = /^%[uU]$/
/** Matches a word of a command that has no quotes in the middle and no placeholder, such as `%k`. */
const PLAIN_WORD = /^(?:"(?:\\.|%%|[^"\\%])*"|(?:%%|[^"'`\\%])+)$/

/**
 * Returns a command as the value of the line `Exec`. Desktop entries escape each backslash, also those that
 * `quote` has added.
 */
export const entryCommand = (command: string[]) => command.map(quote).join(' ').replaceAll('\\', '\\\\')

/**
 * The command's words, with the addresses in place of `%u` or `%U`. Empty when there is no command, or when a
 * word isn't understood.
 */
export function readEntryCommand(entry: string, addresses: string[] = []): string[] {
  const line = /^Exec=(.*)/m.exec(entry)?.[1] ?? ''
  const words = line.replaceAll('\\\\', '\\').match(QUOTED_OR_BARE) ?? []
  if (!words.every(word => PLACE_OF_ADDRESSES.test(word) || PLAIN_WORD.test(word))) return []
  return words.flatMap(word => (PLACE_OF_ADDRESSES.test(word) ? addresses : unquote(word)))
}
