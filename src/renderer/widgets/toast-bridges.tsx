import { useEffect, useState } from 'react'
import type { DesktopApi } from '#shared/desktop-api'
import type { UpdateInfo } from '#shared/records/updates'
import { useI18n } from '../shell/i18n'
import { useToast } from './toasts'
import { type UpdateToastActions, UpdateToasts } from './update-toasts'

/** Shows what the main process has to tell. */
export function MainToastBridge({ api }: { api: DesktopApi }) {
  const toast = useToast()
  useEffect(() => api.onToast(message => void toast.show(message)), [api, toast])
  return null
}

interface UpdateToastBridgeProps {
  update: UpdateInfo
  api: DesktopApi
  onReleaseNote?: (version: string) => void
}

export function UpdateToastBridge({ update, api, onReleaseNote }: UpdateToastBridgeProps) {
  const toast = useToast()
  const { t } = useI18n()
  useUpdateToasts(update, {
    install: () => void api.installUpdate().catch(() => toast.show(t('保存失败，请重试。'))),
    download: () => void api.downloadUpdate(),
    async viewChangelog() {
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
  const [toasts] = useState(() => new UpdateToasts(toast))
  // Only some of the changes are news: which, the toasts know themselves.
  useEffect(() => toasts.follow(update, actions, t, language))
  useEffect(() => () => toasts.stop(), [toasts])
}
