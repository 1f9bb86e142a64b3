import { useState } from 'react'
import { useDesktopApi } from '../../base/BridgeGate'
import { useI18n } from '../../base/i18n'
import { useToast } from '../../widgets/toasts'
import { exportDetailsOf } from '../export-details'
import { buildAllNotesExportItems } from '../export-items'
import { exportMarkdownFiles } from '../export-markdown-files'
import { getNoteSaveQueue } from '../saving/save-queue'
import { allNotes } from './all-notes'

export function useExportOfAllNotes() {
  const api = useDesktopApi()
  const toast = useToast()
  const { t } = useI18n()
  const [isExporting, setExporting] = useState(false)

  const run = async () => {
    // Save all texts first. Those that can't be saved now are exported from the save queue.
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
