/// <reference path="./domino.d.ts" />
import { gfm } from '@joplin/turndown-plugin-gfm'
import { createDocument, type PageElement } from '@mixmark-io/domino'
import Turndown from 'turndown'

export interface HtmlPage {
  title?: string
  markdown: string
}

const STRIPPED_HTML_TAGS = [
  'script',
  'style',
  'noscript',
  'template',
  'svg',
  'canvas',
  'iframe',
  'object',
  'embed',
  'form',
  'button',
  'select',
  'nav',
  'header',
  'footer',
  'aside',
]

/**
 * Converts the main content of a page to Markdown, without menus and the like. Hostile pages can make this
 * take minutes: run it in a thread that can be ended.
 */
export function readHtmlPage(html: string, address: string): HtmlPage {
  const { title, body } = createDocument(html, true)
  for (const element of Array.from(body.querySelectorAll(STRIPPED_HTML_TAGS.join()))) element.replaceWith(' ')
  for (const link of Array.from(body.querySelectorAll('a[href]'))) makeAbsolute(link, address)
  return { ...(title && { title }), markdown: htmlToMarkdown(findMainContent(body)) }
}

function makeAbsolute(link: PageElement, address: string): void {
  const target = link.getAttribute('href')!
  if (!target.startsWith('#') && URL.canParse(target, address)) {
    link.setAttribute('href', new URL(target, address).href)
  }
}

const MIN_MAIN_TEXT_LENGTH = 200

function findMainContent(body: PageElement): PageElement {
  for (const name of ['article', 'main']) {
    const parts = Array.from(body.querySelectorAll(name)).filter(part => !part.parentElement?.closest(name))
    const text = parts.map(part => part.textContent).join(' ')
    if (text.replace(/\s+/g, ' ').trim().length > MIN_MAIN_TEXT_LENGTH) {
      return parts.length === 1 ? parts[0]! : cutToSpan(body, parts[0]!, parts.at(-1)!)
    }
  }
  return body
}

/** Removes everything on the page before `first` and after `last`, and keeps what is between them. */
function cutToSpan(body: PageElement, first: PageElement, last: PageElement): PageElement {
  for (let edge = first; edge !== body; edge = edge.parentElement!) {
    while (edge.previousSibling) edge.previousSibling.remove()
  }
  for (let edge = last; edge !== body; edge = edge.parentElement!) {
    while (edge.nextSibling) edge.nextSibling.remove()
  }
  return body
}

function htmlToMarkdown(content: PageElement): string {
  const converter = new Turndown({ headingStyle: 'atx', bulletListMarker: '-', codeBlockStyle: 'fenced' })
  converter.use(gfm)
  converter.addRule('picture', {
    filter: 'img',
    replacement(_content, picture) {
      const description = picture.getAttribute('alt')?.trim()
      return description ? `[图片: ${description}]` : ''
    },
  })
  // Makes the converter change the page itself instead of a copy, since copying fails for some broken pages.
  Object.defineProperty(content, 'cloneNode', { value: () => content })
  return converter
    .turndown(content as unknown as Turndown.Node)
    .replace(/[ \t]+$/gm, '')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}
