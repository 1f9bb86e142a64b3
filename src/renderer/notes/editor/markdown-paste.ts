import { Extension } from '@tiptap/core'
import { Fragment, type ResolvedPos, Slice } from '@tiptap/pm/model'
import { type EditorState, Plugin } from '@tiptap/pm/state'
import { insertPoint } from '@tiptap/pm/transform'
import { unwrapSingleParagraph } from '#shared/notes/markup-text'
import { hasLinesOfCode } from '../../note-text/code-lines'
import { markdownToNoteHtml } from '../../note-text/conversion'
import { isFromCodeEditor, looksLikeCode } from './pasted-code'

declare module '@tiptap/core' {
  interface Storage {
    markdownPaste: { isLiteral: boolean }
  }
}

/** Text that was written as Markdown is pasted as what it means, code as it stands, and with Ctrl+Shift+V all of it. */
export const markdownPaste = Extension.create({
  name: 'markdownPaste',

  // Only the key tells that the text is to come as it is.
  addStorage: () => ({ isLiteral: false }),

  addProseMirrorPlugins() {
    const { editor, storage } = this
    return [
      new Plugin({
        props: {
          handleDOMEvents: {
            keydown(_view, { shiftKey, ctrlKey, metaKey }) {
              storage.isLiteral = shiftKey && (ctrlKey || metaKey)
            },
          },
          handlePaste(view, { clipboardData }) {
            const { state } = view
            const { $from } = state.selection
            const isInCode = $from.parent.type.spec.code || $from.marks().some(mark => mark.type.spec.code)
            if (!clipboardData || isInCode) return false
            const text = clipboardData.getData('text/plain')
            const markup = clipboardData.getData('text/html').trim()
            if (markup ? isFromCodeEditor(markup) && text.includes('\n') : looksLikeCode(text)) {
              const lines = text.replace(/\r\n?/g, '\n').trimEnd()
              const code = { type: 'codeBlock', content: [{ type: 'text', text: lines }] }
              return editor.commands.insertContentAt(placeForBlocks(state), code)
            }
            if (storage.isLiteral) {
              // Not as a paste, in which the packages look for signs.
              view.dispatch(state.tr.replaceSelection(asLines(text, state)).scrollIntoView())
              return true
            }
            if (markup || !looksLikeMarkdown(text)) return false
            const html = readPastedMarkdown(text)
            // A few words join the line, and items their list; headings and the like stand below it.
            if (unwrapSingleParagraph(html) !== html || beginsItem($from, html)) return view.pasteHTML(html)
            return editor.commands.insertContentAt(placeForBlocks(state), html)
          },
        },
      }),
    ]
  },
})

export function readPastedMarkdown(text: string): string {
  return markdownToNoteHtml(text, [], 'clipboard')
}

/** A line is a paragraph, also an empty one, which the package would leave out. */
function asLines(text: string, { schema, selection }: EditorState): Slice {
  const marks = selection.$from.marks()
  const lines = text
    .split(/\r\n?|\n/)
    .map(line => schema.node('paragraph', null, line ? [schema.text(line, marks)] : []))
  return new Slice(Fragment.from(lines), 1, 1)
}

const LIST_STARTS: Record<string, RegExp> = {
  listItem: /^<[uo]l[ >](?!data-type)/,
  taskItem: /^<ul data-type/,
}

/** Whether a list can go on with the items of another, where somebody has begun one. */
function beginsItem(place: ResolvedPos, html: string): boolean {
  const { parent, depth } = place
  const isBegun = depth > 1 && parent.childCount === 0
  return isBegun && (LIST_STARTS[place.node(-1).type.name]?.test(html) ?? false)
}

function placeForBlocks({ doc, schema, selection }: EditorState): number | { from: number; to: number } {
  const { from, to, empty } = selection
  return (empty && insertPoint(doc, from, schema.nodes.paragraph!)) || { from, to }
}

/** Beginnings of lines; each with something behind it, so that a lone "-" or "#" is none. */
const LINE_PATTERNS = [
  /^\s*[-*+] +\S/, // list or task
  /^\s*\d{1,9}[.)] +\S/, // numbered list
  /^ {0,3}> *\S/, // quote
  /^ {0,3}(```|~~~)/, // fence
  /^ {0,3}\|?( *:?-{3,}:? *\|)+( *:?-{3,}:? *)?$/, // divider of a table
  /^ {0,3}([-*_])( *\1){2,} *$/, // rule
]

const PATTERNS = [
  /^#{1,6} +\S.*$(?!\r?\n[a-z$@({])/m, // heading; right above a command it is a comment
  /(?<![\w*])(\*{1,3})[^\s*](?:[^*\n]*[^\s*])?\1(?![\w*])/, // italic and bold
  /(?<![\w_])__(?![a-z\d_]+__|[A-Z\d_]+__)[^\s_](?:[^_\n]*[^\s_])?__(?!\w)/, // bold, but no name
  /~~[^\s~][^~\n]*~~/, // struck
  /`[^`\n]+`/, // code
  /\[[^\]\n]+\]\([^()\s]+(?:\([^()\s]*\)[^()\s]*)?(?: +"[^"\n]*")?\)/, // link
]

const CODE_BETWEEN_PARAGRAPHS = /(?<=\n\s*\n)(?:(?: {4}|\t).*\S.*(?:\n|$))+/g

export function looksLikeMarkdown(text: string): boolean {
  return (
    text.split(/\r?\n/).some(line => LINE_PATTERNS.some(pattern => pattern.test(line))) ||
    PATTERNS.some(pattern => pattern.test(text)) ||
    (text.match(CODE_BETWEEN_PARAGRAPHS)?.some(hasLinesOfCode) ?? false)
  )
}
