/**
 * Encloses a text in a tag, so that a model can tell text from files, tools or the user's memory from the
 * words of the user and the application. The tag is one that doesn't occur in the text, so nothing in the
 * text can close it.
 */
export function marked(name: string, text: string): string {
  let mark = name
  while (text.toLowerCase().includes(mark)) mark += '-'
  return `<${mark}>\n${text}\n</${mark}>`
}

export const withoutMarked = (name: string, text: string): string =>
  text.replace(new RegExp(`<(${name}-*)>\\n.*?\\n</\\1>`, 'gs'), ' ')
