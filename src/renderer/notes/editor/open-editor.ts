import { Editor } from '@tiptap/core'
import type { AttachmentCardPage } from '../../note-text/attachment-card-view'
import { readingOptions } from '../../note-text/note-document'
import { ContentSync } from './content-sync'
import { noteEditorExtensions } from './extensions'
import { filePaste } from './file-paste'
import { inlineDiff } from './inline-diff'
import { type PictureSizes, sizedPictures } from './sized-pictures'
import type { Uploads } from './uploads'

/** What an editor asks of the page on which it stands. */
export interface EditorPage extends Omit<AttachmentCardPage, 'api'>, Pick<Uploads, 'api' | 'reportFailure'> {
  sizeOfPicture: PictureSizes
}

/** An editor with the text's history, which outlives the page. */
export interface OpenEditor {
  editor: Editor
  sync: ContentSync
  /** Changes with each page on which the editor stands. */
  page: EditorPage
}

interface NoteToOpen {
  sessionId: string
  /** The note HTML as it is stored. */
  content: string
  /** What the user has written and nobody has stored yet. */
  draft: string | null
}

/** Stands nowhere until it is mounted. */
export function openEditor({ sessionId, content, draft }: NoteToOpen, page: EditorPage): OpenEditor {
  const editor = new Editor({
    element: null,
    extensions: [
      ...noteEditorExtensions({ placeholder: () => page.t('开始编辑笔记…'), cardPage: page }),
      inlineDiff,
      sizedPictures(id => page.sizeOfPicture(id)),
      filePaste(() => ({ api: page.api, sessionId, reportFailure: page.reportFailure })),
    ],
    content: draft ?? content,
    parseOptions: readingOptions(draft ?? content),
    editorProps: { attributes: () => ({ 'aria-label': page.t('笔记内容'), 'aria-multiline': 'true' }) },
    // It would search each change for what was deleted, for nobody.
    enableCoreExtensions: { delete: false },
    // What is bold in a pasted text, `markdownPaste` finds out; the packages would take it out of any name.
    enablePasteRules: ['link'],
  })
  return { editor, sync: new ContentSync(editor, content), page }
}
