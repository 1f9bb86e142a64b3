/** Words that the user's dictionary knows, spelled as they stand there. */
export function spellTerms(text: string, terms: string[]): string {
  const spelling = new Map(terms.map(term => [term.toLowerCase(), term]))
  const words = [...spelling.keys()]
    .sort((first, second) => second.length - first.length)
    .map(word => word.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&'))
  if (words.length === 0) return text
  // Chinese has no blanks around a foreign word.
  const letter = '[\\p{Script=Latin}\\p{N}]'
  const known = new RegExp(`(?<!${letter})(?:${words.join('|')})(?!${letter})`, 'giu')
  return text.replace(known, word => spelling.get(word.toLowerCase()) ?? word)
}
