import { useState } from 'react'
import type { NoteEntry } from '#shared/notes/records'
import { useDesktopApi } from '../../base/BridgeGate'
import type { PageApi } from '../../base/bridge/desktop-api'
import { useI18n } from '../../base/i18n'
import { useToast } from '../../widgets/toasts'
import { exportDetailsOf } from '../export-details'
import { buildAllNotesExportItems } from '../export-items'
import { exportMarkdownFiles } from '../export-markdown-files'
import { getNoteSaveQueue } from '../saving/save-queue'

export function useExportOfAllNotes() {
  const api = useDesktopApi()
  const toast = useToast()
  const { t } = useI18n()
  const [isExporting, setExporting] = useState(false)

  const run = async () => {
    // What can't be written now is taken from the queue itself.
    await getNoteSaveQueue().resume()
    const answer = await exportMarkdownFiles(api, allNotes(api), buildAllNotesExportItems)
    const { ok, wanted, exported: count } = answer
    if (!ok) return
    if (wanted === 0) return void toast.show(t('没有可导出的笔记'))
    const message = count > 0 ? t('已导出 {{count}} 篇笔记', { count }) : t('导出失败')
    toast.show(message, { subtitle: exportDetailsOf(answer, t) })
  }

  return {
    isExporting,
    async exportAll() {
      setExporting(true)
      try {
        await run()
      } catch (error) {
        console.error('[nuv-renderer] the notes could not be exported', error)
        toast.show(t('导出失败'))
      } finally {
        setExporting(false)
      }
    },
  }
}

/** First those that the page has, then the others: after a start it gets them little by little. */
async function* allNotes(api: PageApi): AsyncGenerator<NoteEntry> {
  const known = new Set<string>()
  let { notes } = await api.getSnapshot()
  for (;;) {
    for (const note of notes) {
      if (!known.has(note.sessionId)) yield note
      known.add(note.sessionId)
    }
    if (api.hasWholeList('notes')) return
    ;({ notes } = await api.refresh())
  }
}
