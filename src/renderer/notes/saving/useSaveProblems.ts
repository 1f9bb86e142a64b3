import { useEffect } from 'react'
import { useI18n } from '../../base/i18n'
import { useToast } from '../../widgets/toasts'
import { getNoteSaveQueue } from './save-queue'

/** Shows a toast when a text could not be saved, also for notes that are no longer open. */
export function useSaveProblems(): void {
  const toast = useToast()
  const { t } = useI18n()
  useEffect(() => {
    const queue = getNoteSaveQueue()
    // Tries to save all texts again: after demo mode has started or ended, their notes may have come back.
    void queue.resume()
    return queue.onProblem(problem => {
      if (problem === 'retrying') toast.show(t('笔记保存失败，正在重试'))
      else if (problem === 'failed') toast.show(t('笔记未能保存，请重新打开笔记后重试'))
      else toast.show(t('无法解析 Markdown，请检查语法后再保存'))
    })
  }, [toast, t])
}
