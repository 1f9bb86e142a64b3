import { useState } from 'react'
import type { NoteEntry } from '#shared/notes/records'
import { useDesktopApi } from '../../base/BridgeGate'
import type { PageApi } from '../../base/bridge/desktop-api'
import { useI18n } from '../../base/i18n'
import { useToast } from '../../widgets/toasts'
import { exportDetailsOf } from '../export-details'
import { buildAllNotesExportItems } from '../export-items'
import { getNoteSaveQueue } from '../saving/save-queue'

export function useExportOfAllNotes() {
  const api = useDesktopApi()
  const toast = useToast()
  const { t } = useI18n()
  const [isExporting, setExporting] = useState(false)

  const run = async () => {
    // What can't be written now is taken from the queue itself.
    await getNoteSaveQueue().resume()
    const items = await buildAllNotesExportItems(await readAllNotes(api))
    if (items.length === 0) return void toast.show(t('没有可导出的笔记'))
    const answer = await api.exportNotesMarkdownBatch({ items })
    if (!answer.ok) return
    const message =
      answer.exported > 0 ? t('已导出 {{count}} 篇笔记', { count: answer.exported }) : t('导出失败')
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

/** A page gets the first notes at once and has to ask for the rest. */
async function readAllNotes(api: PageApi): Promise<NoteEntry[]> {
  let { notes } = await api.getSnapshot()
  while (!api.hasWholeList('notes')) ({ notes } = await api.refresh())
  return notes
}
