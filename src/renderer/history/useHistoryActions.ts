/*
 * Builds the functions that copy, export, confirm and save on the history screen, and keeps their
 * identity until the api, toast, translator or store changes. Work that can fail runs through
 * `attempt`, which logs the error and shows a toast, so callers needn't handle a rejection of the
 * work. What the screen shows meanwhile, such as a copied flag or a running export, changes
 * through events sent to the store.
 */
import { useMemo } from 'react'
import type { ExportFormat } from '#shared/notes/export-formats'
import { useDesktopApi } from '../base/BridgeGate'
import { useI18n } from '../base/i18n'
import { renderSanitizedMarkdown } from '../note-text/sanitize'
import { useToast } from '../widgets/toasts'
import type { HistoryRecord } from './history-record'
import type { HistoryConfirmAction, HistoryPageStore } from './page-state'
import { submitHistoryConfirm } from './submit-confirm'

const COPIED_FLAG_MS = 1500

export type HistoryActions = ReturnType<typeof useHistoryActions>

/** Actions of the history screen. Each shows a toast when it fails. */
export function useHistoryActions(store: HistoryPageStore) {
  const api = useDesktopApi()
  const toast = useToast()
  const { t } = useI18n()

  return useMemo(() => {
    // Shared by all calls of `copyText`. Without clearing it, the timer of a first copy would
    // remove the flag of a record copied within the next 1500 ms.
    let copiedTimer: ReturnType<typeof setTimeout>

    const attempt = async (work: () => Promise<unknown>, failure = t('出错了，请重试。'), otherwise = '') => {
      try {
        await work()
      } catch (error) {
        console.error('[nuv-renderer] a request of the history failed', error)
        toast.show(failure, { subtitle: (error instanceof Error && t(error.message)) || otherwise })
      }
    }

    return {
      copyText: ({ sessionId, copyText }: HistoryRecord) =>
        attempt(async () => {
          if (!copyText) return
          await navigator.clipboard.writeText(copyText)
          store.send({ type: 'copied.set', sessionId })
          clearTimeout(copiedTimer)
          copiedTimer = setTimeout(() => store.send({ type: 'copied.set', sessionId: null }), COPIED_FLAG_MS)
        }),

      exportRecordings: (sessionIds: string[]) =>
        attempt(async () => {
          // `export.finish` is sent only after `export.start` was accepted, so a refused call
          // can't end the export that is already running.
          if (sessionIds.length === 0 || !store.send({ type: 'export.start' })) return
          await api.exportRecordings(sessionIds).finally(() => store.send({ type: 'export.finish' }))
        }, t('导出失败')),

      exportText: ({ sessionId }: HistoryRecord, format: ExportFormat) =>
        attempt(() => api.exportHistoryText({ sessionId, format }), t('导出失败')),

      confirm: (action: HistoryConfirmAction) => void store.send({ type: 'confirm.open', action }),

      submitConfirm: () => attempt(() => submitHistoryConfirm(api, store)),

      /** Stores a text that AI has structured as the text of the dictation. */
      saveStructured: (sessionId: string, markdown: string) =>
        attempt(
          () => {
            // Runs inside the work that `attempt` calls, so an error while rendering also ends in
            // the toast.
            const finalText = renderSanitizedMarkdown(markdown)
            return api.updateHistoryText({ sessionId, finalText, outputMode: 'structure' })
          },
          t('接受失败'),
          t('保存 AI 处理结果时出错。'),
        ),
    }
  }, [api, toast, t, store])
}
