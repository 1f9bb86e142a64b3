import { Editor } from '@tiptap/core'
import type { AttachmentCardPage } from '../../note-text/attachment-card-view'
import { readingOptions } from '../../note-text/note-document'
import { ContentSync } from './content-sync'
import { noteEditorExtensions } from './extensions'
import { filePaste } from './file-paste'
import { inlineDiff } from './inline-diff'
import { type PictureSizes, sizedPictures } from './sized-pictures'
import type { Uploads } from './uploads'

/** What an editor needs from the page that shows it. */
export interface EditorPage extends Omit<AttachmentCardPage, 'api'>, Pick<Uploads, 'api' | 'reportFailure'> {
  sizeOfPicture: PictureSizes
}

/** An editor with its undo history. It outlives the page that shows it. */
export interface OpenEditor {
  editor: Editor
  sync: ContentSync
  /** What the editor needs from its page. Updated whenever a page shows the editor again. */
  page: EditorPage
}

interface NoteToOpen {
  sessionId: string
  /** The stored text as note HTML. */
  content: string
  /** The user's text that isn't saved yet; `null` when there is none. */
  draft: string | null
}

/** Creates the editor of a note. It is invisible until it is mounted. */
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
    // Turns off an extension that would search each change for deleted parts, which nothing uses.
    enableCoreExtensions: { delete: false },
    // Turns off the packages' rules for pasted bold text and the like: they take "__" and "*" out of names.
    enablePasteRules: ['link'],
  })
  return { editor, sync: new ContentSync(editor, content), page }
}
