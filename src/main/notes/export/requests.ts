import {
  exportNoteMarkdownBundlePayloadSchema,
  exportNotesMarkdownBatchPayloadSchema,
  exportNoteTextPayloadSchema,
} from '#shared/notes/records'
import { currentUiLanguage, mt } from '../../base/language'
import type { RequestHandlers } from '../../base/requests'
import type { HistoryStore, NotesStore } from '../../database/stores'
import { type ExportDesktop, exportEntryText } from './entry-text'
import { MarkdownBatches, type MarkdownExportServices, writeNoteMarkdownBundle } from './markdown-bundle'

interface ExportSources {
  notes: Pick<NotesStore, 'list'>
  history: Pick<HistoryStore, 'list'>
}

export function exportRequests(
  { notes, history }: ExportSources,
  desktop: ExportDesktop & Pick<MarkdownExportServices, 'dialogs'>,
): RequestHandlers {
  const readNotes = async () => notes.list(currentUiLanguage())
  const services = { dialogs: desktop.dialogs, readNotes }
  const batches = new MarkdownBatches(services)
  return {
    async exportNoteText(_page, request) {
      const { sessionId, ...options } = exportNoteTextPayloadSchema.parse(request)
      const note = (await readNotes()).find(one => one.sessionId === sessionId)
      if (!note) throw new Error('Note not found')
      return exportEntryText(note, { ...options, dialogTitle: mt('导出笔记'), fileBase: 'nuv-note' }, desktop)
    },

    async exportHistoryText(_page, { sessionId, format, content: prepared }) {
      const entry = (await history.list()).find(one => one.sessionId === sessionId)
      if (!entry) throw new Error('History entry not found')
      const content = prepared ?? entry.deliveredText
      const options = { format, content, dialogTitle: mt('导出记录'), fileBase: 'nuv-history' }
      return exportEntryText(entry, options, desktop)
    },

    exportNoteMarkdownBundle: (_page, request) =>
      writeNoteMarkdownBundle(exportNoteMarkdownBundlePayloadSchema.parse(request), services),

    exportNotesMarkdownBatch: (_page, request) =>
      batches.write(exportNotesMarkdownBatchPayloadSchema.parse(request)),
  }
}
