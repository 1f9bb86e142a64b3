/// <reference path="./markdown-it-task-lists.d.ts" />
import MarkdownIt from 'markdown-it'
import readChineseEmphasis from 'markdown-it-cjk-friendly'
import taskLists from 'markdown-it-task-lists'
import { keepUnusedDefinitions } from './definitions'
import { keepLiteralSigns, keepStarsInWords } from './literal-signs'
import {
  codeLanguageClass,
  isAllowedNoteTag,
  isCodeLanguage,
  isPositiveIntegerText,
  isSafeNoteLinkHref,
} from './note-html'
import { keepOwnNumbers } from './own-numbers'
import { keepWholeRows } from './whole-rows'

type Token = ReturnType<MarkdownIt['parse']>[number]

/** Creates a renderer for untrusted Markdown: HTML in the text is shown as text. */
export function createMarkdownRenderer({ linkify = false } = {}): MarkdownIt {
  const renderer = new MarkdownIt({ html: false, breaks: true, linkify, typographer: false })
  renderer.use(readChineseEmphasis).use(readTaskLists).use(keepStarsInWords)
  renderer.use(keepUnusedDefinitions).use(keepWholeRows)
  renderer.core.ruler.after('nuv_task_list_normalize', 'nuv_note_html_whitelist', ({ tokens }) => {
    for (const token of tokens) keepNoteMarkup(token)
  })

  // Shows an image in the Markdown as its source, not as an image.
  renderer.renderer.rules.image = (tokens, index) => imageAsText(tokens[index]!)

  renderer.renderer.rules.fence = (tokens, index) => {
    const { language, code } = readFence(tokens[index]!)
    return `<pre><code${language && ` class="language-${language}"`}>${escapeHtml(code)}</code></pre>\n`
  }
  return renderer
}

const renderer = createMarkdownRenderer()
renderer.use(keepLiteralSigns).use(keepOwnNumbers)

export const { escapeHtml } = renderer.utils

/** Returns the Markdown source of an image, for places that don't show the image itself. */
export function imageAsText(image: Token): string {
  const title = image.attrGet('title')
  return escapeHtml(`![${image.content}](${image.attrGet('src')}${title ? ` "${title}"` : ''})`)
}

/**
 * Reads a fenced code block. In chats, code may begin right behind the backticks: "```SELECT * FROM users". In
 * documents, words behind the language are attributes, which aren't meant to be read.
 */
export function readFence(
  { info, content }: Token,
  { isDocument = false } = {},
): { language: string; code: string } {
  const description = info.trim()
  const language = isDocument ? description.split(/\s+/)[0]! : description
  if (isCodeLanguage(language)) return { language, code: content }
  return { language: '', code: description ? `${description}\n${content}` : content }
}

/** Converts Markdown to note HTML. HTML in the text is shown as text. */
export function renderNoteMarkdown(markdown: string | null | undefined): string {
  return markdown ? renderer.render(stripMarkdownFence(markdown)) : ''
}

/** Removes a code fence labelled "markdown" or "md" that encloses the whole text. */
export function stripMarkdownFence(text: string): string {
  const opening = text.match(/^\s*```(?:markdown|md)[^\S\n]*\n/i)?.[0]
  const trimmed = text.trimEnd()
  if (!opening || !trimmed.endsWith('```')) return text
  const enclosed = trimmed.slice(opening.length, -3)
  const content = enclosed.trimEnd()
  return enclosed.includes('\n', content.length) ? content : text
}

/** Plugin for markdown-it that reads task lists and writes them as the note editor does. */
export function readTaskLists(reader: MarkdownIt): void {
  reader.use(taskLists)
  reader.core.ruler.after('github-task-lists', 'nuv_task_list_normalize', ({ tokens }) => {
    writeTaskListsAsTheEditor(tokens)
  })
}

const CHECKBOX = 'task-list-item-checkbox'

/**
 * Marks task lists with the data attributes that the note editor uses, in place of the classes and checkboxes
 * of the `markdown-it-task-lists` plugin.
 */
function writeTaskListsAsTheEditor(tokens: Token[]): void {
  const openLists: { isTaskList: boolean }[] = []
  const openItems: { task: Token | null }[] = []
  for (const token of tokens) {
    const marks = String(token.attrGet('class') ?? '').split(' ')
    switch (token.type) {
      case 'bullet_list_open':
      case 'ordered_list_open': {
        const isTaskList = marks.includes('contains-task-list')
        openLists.push({ isTaskList })
        if (isTaskList) Object.assign(token, { tag: 'ul', attrs: [['data-type', 'taskList']] })
        break
      }
      case 'bullet_list_close':
      case 'ordered_list_close':
        if (openLists.pop()?.isTaskList) token.tag = 'ul'
        break
      case 'list_item_open': {
        const isTask = marks.includes('task-list-item')
        openItems.push({ task: isTask ? token : null })
        if (isTask)
          token.attrs = [
            ['data-type', 'taskItem'],
            ['data-checked', 'false'],
          ]
        break
      }
      case 'list_item_close':
        openItems.pop()
        break
      case 'paragraph_open':
      case 'paragraph_close':
        // Restores the paragraph tags around the text of a task: markdown-it leaves them out in tight lists,
        // but the note editor needs them.
        if (openItems.some(item => item.task)) token.hidden = false
        break
      case 'inline':
        takeCheckbox(token, openItems.at(-1)?.task)
    }
  }
}

function takeCheckbox(text: Token, task: Token | null | undefined): void {
  const checkbox = text.children?.find(
    child => child.content.includes(CHECKBOX) && child.type === 'html_inline',
  )
  if (!checkbox || !task) return
  if (checkbox.content.includes('checked')) task.attrSet('data-checked', 'true')
  text.children = text.children!.filter(child => child !== checkbox)
  // Removes the blanks behind the checkbox, but not ideographic spaces: they indent Chinese text.
  const withoutBlanks = (content: string) => content.replace(/^[ \t]+/, '')
  text.content = withoutBlanks(text.content)
  const [first] = text.children
  if (first?.type === 'text') first.content = withoutBlanks(first.content)
}

const asWritten = (value: string) => value
const only =
  (...allowed: string[]) =>
  (value: string) =>
    allowed.includes(value) ? value : null
const positiveInteger = (value: string) => (isPositiveIntegerText(value) ? value : null)

/**
 * The attributes that each element of a note may have, except for images and attachment cards. Each function
 * returns the value to keep, or `null` to drop the attribute.
 */
export const NOTE_ATTRIBUTES: Record<string, Record<string, (value: string) => string | null>> = {
  a: { href: value => (isSafeNoteLinkHref(value) ? value : null) },
  ol: { start: asWritten },
  ul: { 'data-type': only('taskList') },
  li: { 'data-type': only('taskItem'), 'data-checked': only('true', 'false') },
  code: { class: codeLanguageClass },
  th: { colspan: positiveInteger, rowspan: positiveInteger },
  td: { colspan: positiveInteger, rowspan: positiveInteger },
}

function keepNoteMarkup(token: Token): void {
  token.children?.forEach(keepNoteMarkup)
  if (token.tag === 'img') return
  if (token.tag && !isAllowedNoteTag(token.tag)) token.tag = 'p'
  token.attrs =
    token.attrs?.flatMap(([name, value]): [string, string][] => {
      const kept = NOTE_ATTRIBUTES[token.tag]?.[name]?.(value) ?? null
      return kept === null ? [] : [[name, kept]]
    }) ?? null
}
