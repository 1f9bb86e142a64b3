// The command in a desktop entry: its line `Exec`.

const quote = (word: string) => `"${word.replace(/["`$\\]/g, '\\$&').replaceAll('%', '%%')}"`
const unquote = (word: string) =>
  word
    .replace(/^"(.*)"$/, '$1')
    .replace(/\\(.)/g, '$1')
    .replaceAll('%%', '%')

const QUOTED_OR_BARE = /"(?:\\.|[^"\\])*"(?!\S)|\S+/g
const PLACE_OF_ADDRESSES = /^%[uU]$/
/** Neither other placeholders, such as `%k`, nor quotes in the middle of a word. */
const PLAIN_WORD = /^(?:"(?:\\.|%%|[^"\\%])*"|(?:%%|[^"'`\\%])+)$/

/** The value of the line. Each value in an entry escapes its backslashes, also those of the quotes. */
export const entryCommand = (command: string[]) => command.map(quote).join(' ').replaceAll('\\', '\\\\')

/** The words of the command, with the addresses in place of `%u` or `%U`. Empty when one of the words isn't understood. */
export function readEntryCommand(entry: string, addresses: string[] = []): string[] {
  const line = /^Exec=(.*)/m.exec(entry)?.[1] ?? ''
  const words = line.replaceAll('\\\\', '\\').match(QUOTED_OR_BARE) ?? []
  if (!words.every(word => PLACE_OF_ADDRESSES.test(word) || PLAIN_WORD.test(word))) return []
  return words.flatMap(word => (PLACE_OF_ADDRESSES.test(word) ? addresses : unquote(word)))
}
