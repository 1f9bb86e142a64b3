/**
 * Text of others in marks, so that a model can tell it from what its user and the application say. The marks don't stand
 * in the text: nothing in it can end them.
 */
export function marked(name: string, text: string): string {
  let mark = name
  while (text.toLowerCase().includes(mark)) mark += '-'
  return `<${mark}>\n${text}\n</${mark}>`
}

export const withoutMarked = (name: string, text: string): string =>
  text.replace(new RegExp(`<(${name}-*)>\\n.*?\\n</\\1>`, 'gs'), ' ')
