/**
 * Chats show each formula twice: as it looks, and for screen readers. Pasted, both would stand in one word; so it becomes what
 * its author wrote.
 */
export function formulasAsWritten(html: string): string {
  if (!html.includes('application/x-tex')) return html
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  for (const formula of body.querySelectorAll('.katex')) {
    const written = formula.querySelector('annotation')?.textContent.trim()
    const hasOwnLine = formula.closest('.katex-display') !== null
    if (written) formula.replaceWith(hasOwnLine ? `\\[ ${written} \\]` : `\\(${written}\\)`)
  }
  return body.innerHTML
}
