import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import { hasEmbeddedPictures } from '../embedded-pictures'
import { adoptAttachments } from './adopt-attachments'
import { pasteWithPictures, type Uploads, uploadFiles } from './uploads'

/** Takes pasted and dropped files into the note, also those that come with the text of another note. */
export function filePaste(describe: () => Omit<Uploads, 'editor'>): Extension {
  return Extension.create({
    name: 'filePaste',
    // Before everything that reads pasted text.
    priority: 1000,

    addProseMirrorPlugins() {
      const uploads = (): Uploads => ({ editor: this.editor, ...describe() })
      return [
        new Plugin({
          props: {
            handlePaste({ state }, { clipboardData }, slice) {
              const files = clipboardData && isFilesAlone(clipboardData) ? [...clipboardData.files] : []
              const html = clipboardData?.getData('text/html') ?? ''
              const isInCode = state.selection.$from.parent.type.spec.code
              if (files.length > 0) void uploadFiles(uploads(), files, state.selection.to)
              else if (!isInCode && hasEmbeddedPictures(html)) void pasteWithPictures(uploads(), html)
              else return void adoptAttachments(uploads(), slice)
              return true
            },
            handleDrop(view, event, slice, isMoved) {
              // The browser makes a file of each picture that is dragged, also within the text.
              const files = view.dragging ? [] : [...(event.dataTransfer?.files ?? [])]
              const place = view.posAtCoords({ left: event.clientX, top: event.clientY })
              if (files.length > 0) {
                event.preventDefault()
                void uploadFiles(uploads(), files, place?.pos ?? view.state.selection.to)
              } else if (!isMoved) adoptAttachments(uploads(), slice)
              return files.length > 0
            },
            handleDOMEvents: {
              dragover(view, event) {
                if (view.editable && event.dataTransfer?.types.includes('Files')) event.preventDefault()
              },
            },
          },
        }),
      ]
    },
  })
}

/** Spreadsheets add a picture of the cells to their text; browsers add the picture's element to a picture. */
function isFilesAlone(clipboard: DataTransfer): boolean {
  const html = clipboard.getData('text/html')
  if (!html.trim()) return true
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  return body.textContent.trim() === '' && body.querySelectorAll('img').length === 1
}
