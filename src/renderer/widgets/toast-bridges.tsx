/*
 * Connects messages and update news from the desktop API to toasts. The two components render
 * nothing and exist for their effects: one shows messages as they arrive, the other hands the
 * update and its actions to the hook below.
 */
import { useEffect, useState } from 'react'
import type { UpdateInfo } from '#shared/updates/records'
import { useI18n } from '../base/i18n'
import { useDesktopApi, useSnapshot } from '../base/snapshots'
import { type UpdateToastActions, UpdateToasts } from '../updates/update-toasts'
import { useToast } from './toasts'

/** Shows what the main process has to tell. */
export function MainToastBridge() {
  const toast = useToast()
  const api = useDesktopApi()
  useEffect(() => api.onToast(message => void toast.show(message)), [api, toast])
  return null
}

export function UpdateToastBridge({ onReleaseNote }: { onReleaseNote?: (version: string) => void }) {
  const toast = useToast()
  const api = useDesktopApi()
  const update = useSnapshot(snapshot => snapshot.update)
  const { t } = useI18n()
  useUpdateToasts(update, {
    install: () => void api.installUpdate().catch(() => toast.show(t('保存失败，请重试。'))),
    download: () => void api.downloadUpdate(),
    async viewChangelog() {
      // If opening the changelog fails, the notice isn't dismissed.
      await api.openChangelog()
      await api.dismissUpdateNotice()
    },
    showReleaseNote: onReleaseNote,
  })
  return null
}

export function useUpdateToasts(update: UpdateInfo, actions: UpdateToastActions): void {
  const toast = useToast()
  const { t, language } = useI18n()
  // The initializer runs only on the first render, so the same object follows all updates and can
  // compare them.
  const [toasts] = useState(() => new UpdateToasts(toast))
  // Only some of the changes are news: which, the toasts know themselves.
  useEffect(() => toasts.follow(update, actions, t, language))
  // The effect above runs after every render, so stopping in its cleanup would end the toasts each
  // time. This one stops them on unmount.
  useEffect(() => () => toasts.stop(), [toasts])
}
