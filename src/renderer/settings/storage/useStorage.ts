import { useCallback, useEffect, useRef, useState } from 'react'
import type { RecordingStorageInfo } from '#shared/history/records'
import { useDesktopApi } from '../../base/BridgeGate'
import { useI18n } from '../../base/i18n'
import { useSnapshot } from '../../base/snapshots'
import { useRunning } from '../../base/useRunning'
import { useToast } from '../../widgets/toasts'

/** What the recordings take, read anew each time it is shown, and how to take less. */
export function useStorage() {
  const api = useDesktopApi()
  const toast = useToast()
  const { t } = useI18n()
  const limit = useSnapshot(({ settings }) => settings.storageLimitMB)
  const { running, run } = useRunning<'orphans' | 'all'>()
  /** Null when it could not be measured. */
  const [info, setInfo] = useState<RecordingStorageInfo | null>()
  const newest = useRef(0)

  const measure = useCallback(async () => {
    const request = ++newest.current
    const measured = await api.getStorageInfo()
    if (request === newest.current) setInfo(measured)
    return measured
  }, [api])
  // biome-ignore lint/correctness/useExhaustiveDependencies: under a new limit recordings may have gone
  useEffect(() => {
    measure().catch(error => {
      console.error('[nuv-renderer] the storage could not be measured', error)
      setInfo((known = null) => known)
    })
  }, [measure, limit])

  const clean = async (
    work: () => Promise<unknown>,
    done: (left: RecordingStorageInfo) => string,
    failed: string,
  ) => {
    try {
      await work()
      toast.show(t(done(await measure())))
    } catch (error) {
      console.error('[nuv-renderer] recordings could not be deleted', error)
      toast.show(t(failed))
    }
  }
  return {
    info,
    running,
    cleanOrphans: () =>
      run('orphans', () => clean(api.cleanupOrphanRecordings, () => '残留文件已清理', '清理失败，请重试')),
    cleanAll: () =>
      run('all', () =>
        clean(
          api.cleanupAllRecordings,
          ({ fileCount }) => (fileCount > 0 ? '录音已清除，笔记中的录音已保留' : '录音文件已全部清除'),
          '清除失败，请重试',
        ),
      ),
  }
}
