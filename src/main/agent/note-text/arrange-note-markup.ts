/// <reference path="../web/domino.d.ts" />
// Rearranges HTML from a model so that it has the structure of notes.
import { createDocument, type PageElement, type PageNode } from '@mixmark-io/domino'
import { ATTACHMENT_SCHEME } from '#shared/notes/attachment-url'
import { ATTACHMENT_CARD_CLASS, isSafeExternalLink } from '#shared/notes/note-html'

const TEXT = 3
const BLOCKS =
  'p, h1, h2, h3, h4, h5, h6, ul, ol, li, blockquote, pre, hr, table, thead, tbody, tr, th, td, div, img'
const BLOCK_NAMES = new Set(BLOCKS.split(', '))

export const isBlock = (node: PageNode | null) =>
  BLOCK_NAMES.has((node as PageElement | null)?.localName ?? '')

export function arrangeNoteMarkup(body: PageElement, ownPictures: ReadonlySet<string>): void {
  const all = (selector: string) => Array.from(body.querySelectorAll(selector))
  for (const picture of all('img')) {
    const source = picture.getAttribute('src') ?? ''
    if (!source.startsWith(`${ATTACHMENT_SCHEME}:`) && !ownPictures.has(source))
      replaceByLink(picture, source)
  }
  for (const box of all('input')) readCheckbox(box)
  for (const list of all('li[data-checked]').map(task => task.parentElement!)) makeTaskList(list)
  for (const card of all('div[data-att-id]')) card.setAttribute('class', ATTACHMENT_CARD_CLASS)
  // Go backwards, so that each `div` or `span` is replaced after those inside it.
  for (const box of all('div, span').reverse()) {
    if (!box.closest(`.${ATTACHMENT_CARD_CLASS}`)) unwrap(box)
  }
  joinBrokenLines(body)
  wrapLooseText(body)
  for (const picture of all('p > img')) {
    const line = picture.parentElement!
    if (line.childNodes.length === 1) line.replaceWith(picture)
  }
}

function replaceByLink(picture: PageElement, address: string): void {
  const words = picture.getAttribute('alt')?.trim() || address
  if (picture.closest('a') || !isSafeExternalLink(address)) {
    picture.replaceWith(words)
  } else {
    const link = newElement('a')
    link.setAttribute('href', address)
    link.textContent = words
    picture.replaceWith(link)
  }
}

/**
 * Removes an input element. For a checkbox in a list item, the item gets the attribute that marks it as a
 * task in notes.
 */
function readCheckbox(box: PageElement): void {
  const item = box.closest('li')
  if (item && box.getAttribute('type') === 'checkbox' && item.getAttribute('data-checked') === null) {
    item.setAttribute('data-checked', String(box.getAttribute('checked') !== null))
    const text = box.nextSibling
    if (text?.nodeType === TEXT) text.textContent = text.textContent.trimStart()
  }
  box.remove()
}

/**
 * Turns all items of a bulleted list with a task into tasks, since a list in a note can't mix them with other
 * items.
 */
function makeTaskList(list: PageElement): void {
  if (list.localName !== 'ul') return
  list.setAttribute('data-type', 'taskList')
  for (const item of Array.from(list.children)) {
    item.setAttribute('data-type', 'taskItem')
    if (item.getAttribute('data-checked') === null) item.setAttribute('data-checked', 'false')
  }
}

/**
 * Turns a `div` with text, but without blocks in it, into a paragraph. Any other `div` or `span` is replaced
 * by its content.
 */
function unwrap(box: PageElement): void {
  const parts = Array.from(box.childNodes)
  if (box.localName === 'span' || parts.some(isBlock) || !box.textContent.trim()) {
    box.replaceWith(...parts)
  } else {
    const line = newElement('p')
    for (const part of parts) line.appendChild(part)
    box.replaceWith(line)
  }
}

/**
 * Replaces line breaks in the text by blanks, and removes them next to blocks and `<br>`, as browsers do when
 * they show HTML.
 */
function joinBrokenLines(parent: PageElement): void {
  for (const node of Array.from(parent.childNodes)) {
    if (node.nodeType !== TEXT) {
      if ((node as PageElement).localName !== 'pre') joinBrokenLines(node as PageElement)
    } else if (node.textContent.includes('\n')) {
      let text = node.textContent.replace(/[ \t]*\n\s*/g, ' ')
      const isAtEdge = (neighbour: PageNode | null) =>
        neighbour ? isBlock(neighbour) || isLineBreak(neighbour) : isBlock(parent)
      if (isAtEdge(node.previousSibling)) text = text.trimStart()
      if (isAtEdge(node.nextSibling)) text = text.trimEnd()
      if (text) node.textContent = text
      else node.remove()
    }
  }
}

const isLineBreak = (node: PageNode) => (node as PageElement).localName === 'br'

function wrapLooseText(body: PageElement): void {
  let line: PageElement | null = null
  for (const node of Array.from(body.childNodes)) {
    if (isBlock(node)) {
      line = null
    } else if (line || node.textContent.trim()) {
      if (!line) {
        line = newElement('p')
        node.before(line)
      }
      line.appendChild(node)
    } else {
      node.remove()
    }
  }
}

const nodes = createDocument('', true)
const newElement = (name: string) => nodes.createElement(name)
