import { useEffect, useState } from 'react'
import { useDesktopApi } from '../base/BridgeGate'
import { useI18n } from '../base/i18n'
import { Button } from '../widgets/Button'
import { Dialog } from '../widgets/Dialog'

/** Why the back end revoked the user's sign-in. `null` if it hasn't, or once the user has read the reason. */
export function useForcedLogout(): [reason: string | null, clear: () => void] {
  const api = useDesktopApi()
  const [reason, setReason] = useState<string | null>(null)
  useEffect(() => api.onForcedLogout(setReason), [api])
  return [reason, () => setReason(null)]
}

export function ForcedLogoutNotice({ reason, onClose }: { reason: string; onClose: () => void }) {
  const { t } = useI18n()
  return (
    <Dialog
      title={t('登录已失效')}
      onClose={onClose}
      actions={
        <Button variant="primary" onClick={onClose}>
          {t('确定')}
        </Button>
      }
    >
      <p>
        {reason === 'device_revoked'
          ? t('你已在其他设备登录，此设备已退出')
          : t('您的登录已过期，请重新登录')}
      </p>
    </Dialog>
  )
}
