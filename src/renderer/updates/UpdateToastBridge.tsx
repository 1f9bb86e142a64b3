/*
 * Feeds the updater's state to an `UpdateToasts` object and renders nothing itself. The component
 * supplies what the toasts' buttons do, and the hook below keeps one such object from mount to
 * unmount.
 */
import { useEffect, useState } from 'react'
import type { UpdateInfo } from '#shared/updates/records'
import { useDesktopApi } from '../base/BridgeGate'
import { useI18n } from '../base/i18n'
import { useSnapshot } from '../base/snapshots'
import { useToast } from '../widgets/toasts'
import { type UpdateToastActions, UpdateToasts } from './update-toasts'

export function UpdateToastBridge({ onReleaseNote }: { onReleaseNote: (version: string) => void }) {
  const toast = useToast()
  const api = useDesktopApi()
  const update = useSnapshot(snapshot => snapshot.update)
  const { t } = useI18n()
  useUpdateToasts(update, {
    install: () => void api.installUpdate().catch(() => toast.show(t('保存失败，请重试。'))),
    download: () => void api.downloadUpdate(),
    // The notice is dismissed only after the changelog was opened; if opening fails, it stays.
    async viewChangelog() {
      await api.openChangelog()
      await api.dismissUpdateNotice()
    },
    showReleaseNote: onReleaseNote,
  })
  return null
}

function useUpdateToasts(update: UpdateInfo, actions: UpdateToastActions): void {
  const toast = useToast()
  const { t, language } = useI18n()
  // The initialiser runs only for the first render, so the object can remember between renders
  // what it has already seen.
  const [toasts] = useState(() => new UpdateToasts(toast))
  // Runs after every render: `follow` itself recognises the changes that need a toast.
  useEffect(() => toasts.follow(update, actions, t, language))
  // `toasts` doesn't change, so this cleanup runs when the component unmounts. It is kept apart
  // from the effect above, whose cleanup would run after every render.
  useEffect(() => () => toasts.stop(), [toasts])
}
