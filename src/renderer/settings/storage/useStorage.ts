/*
 * Keeps the storage tab's state in a reducer store and moves it along with events sent around
 * calls to the desktop API. A measurement starts on mounting and whenever the limit changes; the
 * cleaning functions delete recordings and then measure again. Each action first sends a start
 * event and goes on only if the store accepts it, so the reducer decides what may run at the same
 * time.
 */
import { useEffect, useMemo } from 'react'
import type { RecordingStorageInfo } from '#shared/history/records'
import { useDesktopApi } from '../../base/BridgeGate'
import { useI18n } from '../../base/i18n'
import { useSnapshot } from '../../base/snapshots'
import { useReducerStore } from '../../base/useReducerStore'
import { useToast } from '../../widgets/toasts'
import { storageTabReducer, UNKNOWN_STORAGE } from './storage-tab-state'

/** Measures the recordings when the tab is shown or the storage limit changes, and can delete recordings. */
export function useStorage() {
  const api = useDesktopApi()
  const toast = useToast()
  const { t } = useI18n()
  const limit = useSnapshot(({ settings }) => settings.storageLimitMB)
  const [state, store] = useReducerStore(() => UNKNOWN_STORAGE, storageTabReducer)

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new limit may have deleted recordings
  useEffect(() => {
    // The number goes out with `load` and comes back with its outcome, so an answer can be matched
    // to its request. If the state holds 2, this run sends 3 with `load` and later 3 with `loaded`
    // or `failed`.
    const request = store.read().request + 1
    if (!store.send({ type: 'load', request })) return
    api.getStorageInfo().then(
      info => store.send({ type: 'loaded', request, info }),
      error => {
        console.error('[nuv-renderer] the storage could not be measured', error)
        store.send({ type: 'failed', request })
      },
    )
  }, [api, store, limit])

  const cleaning = useMemo(() => {
    const clean = async (
      work: () => Promise<unknown>,
      done: (left: RecordingStorageInfo) => string,
      failed: string,
    ) => {
      try {
        await work()
        const info = await api.getStorageInfo()
        store.send({ type: 'clean.finished', info })
        // `done` is given what is left, so the measurement has to follow the deletion. In
        // `cleanAll`, a `fileCount` of 2 gives the message that recordings in notes were kept, and
        // 0 the one that all are gone.
        toast.show(t(done(info)))
      } catch (error) {
        console.error('[nuv-renderer] recordings could not be deleted', error)
        store.send({ type: 'clean.failed' })
        toast.show(t(failed))
      }
    }
    return {
      async cleanOrphans() {
        if (!store.send({ type: 'cleanOrphans.start' })) return
        await clean(api.cleanupOrphanRecordings, () => '残留文件已清理', '清理失败，请重试')
      },
      async cleanAll() {
        if (!store.send({ type: 'cleanAll.start' })) return
        await clean(
          api.cleanupAllRecordings,
          ({ fileCount }) => (fileCount > 0 ? '录音已清除，笔记中的录音已保留' : '录音文件已全部清除'),
          '清除失败，请重试',
        )
      },
    }
  }, [api, store, toast, t])
  return { state, ...cleaning }
}
