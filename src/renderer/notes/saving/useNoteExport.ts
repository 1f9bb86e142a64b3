import { useMemo } from 'react'
import type { ExportFormat } from '#shared/notes/export-formats'
import type { NoteEntry } from '#shared/notes/records'
import { useDesktopApi } from '../../base/BridgeGate'
import { useI18n } from '../../base/i18n'
import { useToast } from '../../widgets/toasts'
import { exportDetailsOf } from '../export-details'
import { buildExportItems } from '../export-items'
import { exportMarkdownFiles } from '../export-markdown-files'
import type { NotesPageStore } from '../page-state'
import { newestNoteMarkdown } from './newest-text'
import { getNoteSaveQueue } from './save-queue'

interface ExportOutcome {
  message: string
  details?: string
}

/** Exports notes to files, including text that was typed last. Only one export runs at a time. */
export function useNoteExport(store: NotesPageStore) {
  const api = useDesktopApi()
  const toast = useToast()
  const { t } = useI18n()

  return useMemo(() => {
    /** Runs an export and shows the outcome. `work` resolves to `null` without one, as after a cancel. */
    const run = async (work: () => Promise<ExportOutcome | null>) => {
      if (!store.send({ type: 'transfer.start', phase: 'exporting' })) return
      try {
        const outcome = await work()
        if (outcome) toast.show(outcome.message, { subtitle: outcome.details })
      } catch (error) {
        console.error('[nuv-renderer] notes could not be exported', error)
        toast.show(t('导出失败'))
      } finally {
        store.send({ type: 'transfer.finish' })
      }
    }
    // The main process exports the stored text, so it has to be saved first.
    const save = (note: NoteEntry) => getNoteSaveQueue().flush(note.sessionId)

    return {
      handleExportText: (format: ExportFormat, note: NoteEntry) =>
        run(async () => {
          const { sessionId } = note
          const content = format === 'md' ? await newestNoteMarkdown(note) : undefined
          if (format !== 'md') await save(note)
          const { ok } = await api.exportNoteText({ sessionId, format, content })
          return ok ? { message: t('已导出') } : null
        }),

      handleExportMarkdownBundle: (note: NoteEntry) =>
        run(async () => {
          const { sessionId } = note
          // The stored text decides which files are exported. A text that can't be saved is exported, too.
          await save(note).catch(() => {})
          const { notes } = await api.getSnapshot()
          const stored = notes.find(one => one.sessionId === sessionId) ?? note
          const markdown = await newestNoteMarkdown(stored)
          const answer = await api.exportNoteMarkdownBundle({ sessionId, markdown })
          return answer.ok ? { message: t('已导出'), details: exportDetailsOf(answer, t) } : null
        }),

      exportSelectedMarkdown: (notes: NoteEntry[]) =>
        run(async () => {
          const answer = await exportMarkdownFiles(api, notes, buildExportItems)
          const { ok, wanted, exported } = answer
          if (!ok || wanted === 0) return null
          const partly = exported > 0 ? t('已导出 {{count}} 篇笔记', { count: exported }) : t('导出失败')
          return {
            message: exported < wanted ? partly : t('已导出'),
            details: exportDetailsOf(answer, t),
          }
        }),
    }
  }, [api, toast, t, store])
}
