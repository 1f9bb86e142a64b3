import type { Dialogs } from '#desktop/contract'
import { currentDemoRevision, isDemoModeActive } from '../base/demo-state'
import { mt } from '../base/language'
import type { RequestHandlers } from '../base/requests'
import { mainState } from '../base/state'
import type { PhoneMicController } from './controller'
import type { Pairing } from './pairing'

/** Answers pages that pair or remove devices. In demo mode these requests do nothing. */
export function phoneMicRequests(
  controller: PhoneMicController,
  pairing: Pairing,
  dialogs: Pick<Dialogs, 'message'>,
): RequestHandlers {
  return {
    phoneMicStartPairing: () =>
      isDemoModeActive() ? { ok: false, reason: 'disabled' } : pairing.startPairing(),
    async phoneMicCancelPairing() {
      if (!isDemoModeActive()) await pairing.cancelPairing()
    },
    async phoneMicRetryLanAccess() {
      if (!isDemoModeActive()) await controller.syncConfig({ checkLanAccess: true })
    },

    async phoneMicRemoveDevice(_page, { deviceId, name }) {
      const demoRevision = currentDemoRevision()
      if (isDemoModeActive() || !deviceId) return { removed: false }
      const isWatch = controller.deviceKind(deviceId) === 'watch'
      const answer = await dialogs.message(
        {
          type: 'warning',
          buttons: [mt('取消'), mt('移除')],
          defaultId: 0,
          cancelId: 0,
          title: 'Nuvra',
          message: mt('移除“{{name}}”？', { name: name || mt(isWatch ? '这台手表' : '这台手机') }),
          detail: mt(isWatch ? '移除后可在 iPhone 上重新授权。' : '移除后需要重新扫码配对。'),
        },
        mainState.mainWindow,
      )
      if (answer !== 1 || demoRevision !== currentDemoRevision()) return { removed: false }
      await controller.removeDevice(deviceId)
      return { removed: true }
    },
  }
}
