import { Extension } from '@tiptap/core'
import { type EditorState, Plugin } from '@tiptap/pm/state'
import { insertPoint } from '@tiptap/pm/transform'
import { unwrapSingleParagraph } from '#shared/notes/markup-text'
import { markdownToNoteHtml } from '../../note-text/conversion'

/** Text that was written as Markdown is pasted as what it means. */
export const markdownPaste = Extension.create({
  name: 'markdownPaste',

  addProseMirrorPlugins() {
    const { editor } = this
    return [
      new Plugin({
        props: {
          handlePaste(view, { clipboardData }) {
            if (!clipboardData || clipboardData.getData('text/html').trim()) return false
            const { $from } = view.state.selection
            const isInCode = $from.parent.type.spec.code || $from.marks().some(mark => mark.type.spec.code)
            const text = clipboardData.getData('text/plain')
            if (isInCode || !looksLikeMarkdown(text)) return false
            const html = markdownToNoteHtml(text)
            // A few words join the line; headings, lists and the like stand below it.
            if (unwrapSingleParagraph(html) !== html) return view.pasteHTML(html)
            return editor.commands.insertContentAt(placeForBlocks(view.state), html)
          },
        },
      }),
    ]
  },
})

function placeForBlocks({ doc, schema, selection }: EditorState): number | { from: number; to: number } {
  const { from, to, empty } = selection
  return (empty && insertPoint(doc, from, schema.nodes.paragraph!)) || { from, to }
}

/** Beginnings of lines; each with something behind it, so that a lone "-" or "#" is none. */
const LINE_PATTERNS = [
  /^#{1,6} +\S/, // heading
  /^\s*[-*+] +\S/, // list or task
  /^\s*\d{1,9}[.)] +\S/, // numbered list
  /^ {0,3}> *\S/, // quote
  /^ {0,3}(```|~~~)/, // fence
  /^ {0,3}\|?( *:?-{3,}:? *\|)+( *:?-{3,}:? *)?$/, // divider of a table
  /^ {0,3}([-*_])( *\1){2,} *$/, // rule
]

const INLINE_PATTERNS = [
  /(?<![\w*])\*\*[^\s*](?:[^*\n]*[^\s*])?\*\*(?!\w)/, // bold
  /(?<![\w_])__[^\s_](?:[^_\n]*[^\s_])?__(?!\w)/,
  /`[^`\n]+`/, // code
  /\[[^\]\n]+\]\([^()\s]+(?:\([^()\s]*\)[^()\s]*)?(?: +"[^"\n]*")?\)/, // link
]

export function looksLikeMarkdown(text: string): boolean {
  return (
    text.split(/\r?\n/).some(line => LINE_PATTERNS.some(pattern => pattern.test(line))) ||
    INLINE_PATTERNS.some(pattern => pattern.test(text))
  )
}
