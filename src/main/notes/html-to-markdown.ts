/// <reference path="./turndown-plugin-gfm.d.ts" />
// For what is exported without a page, whose converter knows more of the note's own markup.
import type TurndownService from 'turndown'
import { isMarkup } from '#shared/text/html'

let converter: Promise<TurndownService> | undefined

/** Takes longer to load than a start may wait. */
async function loadConverter(): Promise<TurndownService> {
  const [{ default: Turndown }, { gfm }] = await Promise.all([
    import('turndown'),
    import('@joplin/turndown-plugin-gfm'),
  ])
  const service = new Turndown({ headingStyle: 'atx', bulletListMarker: '-', codeBlockStyle: 'fenced' })
  service.use(gfm)
  // Notes keep the mark of a task beside its text, not in it.
  for (const [isDone, mark] of [
    ['true', '[x]'],
    ['false', '[ ]'],
  ]) {
    service.addRule(`task ${mark}`, {
      filter: item => item.nodeName === 'LI' && item.getAttribute('data-checked') === isDone,
      replacement(content, item, { bulletListMarker }) {
        const lines = content.trim().replace(/\n(?=.)/g, '\n    ')
        return `${bulletListMarker} ${mark} ${lines}${item.nextSibling ? '\n' : ''}`
      },
    })
  }
  return service
}

export async function convertNoteHtmlToMarkdown(html: string | null | undefined): Promise<string> {
  converter ??= loadConverter()
  return (await converter).turndown(html ?? '')
}

/** What the page has made of the note, even if that is nothing, or else the stored text. */
export async function markdownForExport({
  content,
  storeHtml,
}: {
  content?: string
  storeHtml: string
}): Promise<string> {
  return content ?? (isMarkup(storeHtml) ? convertNoteHtmlToMarkdown(storeHtml) : storeHtml)
}
