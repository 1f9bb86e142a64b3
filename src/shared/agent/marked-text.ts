/**
 * Text of others in marks, so that a model can tell it from what its user and the application say. The marks don't stand
 * in the text: nothing in it can end them.
 */
export function marked(name: string, text: string): string {
  let mark = name
  while (text.toLowerCase().includes(mark)) mark += '-'
  return `<${mark}>\n${text}\n</${mark}>`
}
