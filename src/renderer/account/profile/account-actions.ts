/*
 * Carries out what the account screen asks of the service: loading and signing out devices, saving
 * the nickname and resending the verification mail. Each action first moves the store into a
 * running phase, then awaits its request, and finally sends the outcome and, apart from device
 * loading, tells it in a toast. The store doubles as the lock: a falsy result of `send` means that
 * the reducer refused the step, and the action stops. Rejected requests are turned into ordinary
 * failures, so no phase stays stuck.
 */
import type { RequestFailure } from '#shared/account/requests'
import type { DesktopApi } from '#shared/desktop-api'
import type { Translate } from '#shared/i18n/translate'
import type { ReducerStore } from '../../base/useReducerStore'
import type { ToastControls } from '../../widgets/toasts'
import { failedCheckText, wantsSafetyCheck } from '../safety-check'
import type { AccountViewAction, AccountViewState } from './account-view-state'

/** What the actions of the account screen use: requests, the state of the screen, toasts and translations. */
export interface AccountCollaborators {
  api: Pick<
    DesktopApi,
    'getDevices' | 'logoutDevice' | 'updateProfile' | 'requestRecaptchaToken' | 'authResendVerification'
  >
  store: ReducerStore<AccountViewState, AccountViewAction>
  toast: Pick<ToastControls, 'show'>
  t: Translate
}

export type AccountActions = ReturnType<typeof accountActions>

const RESEND_COOLDOWN_SECONDS = 60

/** Actions of the account screen. A button's action does nothing while it is already running. */
export function accountActions({ api, store, toast, t }: AccountCollaborators) {
  async function loadDevices(): Promise<void> {
    // Numbers the request one above the latest. When two loads overlap, the reducer compares this
    // number and ignores the older answer or failure.
    const reqId = store.read().devices.reqId + 1
    store.send({ type: 'devices.load', reqId })
    try {
      const answer = await api.getDevices()
      if (answer.ok) store.send({ type: 'devices.loaded', reqId, devices: answer.devices })
      else store.send({ type: 'devices.failed', reqId, message: answer.message })
    } catch {
      store.send({ type: 'devices.failed', reqId, message: t('加载设备列表失败') })
    }
  }

  return {
    loadDevices,

    /** Saves the nickname, unless the edit was cancelled or has changed nothing. */
    async saveName(current: string): Promise<void> {
      const { nameEdit } = store.read()
      // The field's blur can arrive after Escape has ended the edit. Nothing must be sent then.
      if (nameEdit.phase !== 'editing') return
      const displayName = nameEdit.draft.trim()
      if (displayName === current) {
        store.send({ type: 'name.cancel' })
        return
      }
      // Must come before the request: it removes the field and makes a second `saveName` return
      // above.
      store.send({ type: 'name.save' })
      const answer = await api
        .updateProfile({ displayName })
        .catch(() => ({ ok: false as const, code: 'unknown', message: '' }))
      toast.show(answer.ok ? t('昵称已更新') : nameFailureText(answer, t))
      // Sent after a refusal, too, so the rejected draft is dropped and the old nickname shows
      // again.
      store.send({ type: 'name.saved' })
    },

    async logoutDevice(): Promise<void> {
      const { deviceLogout } = store.read()
      // `submit` is accepted only from `confirming`, so a second click during the request stops
      // here.
      if (deviceLogout.phase === 'closed' || !store.send({ type: 'logoutDevice.submit' })) return
      const answer = await api.logoutDevice({ deviceId: deviceLogout.deviceId }).catch(() => null)
      if (answer?.ok) {
        toast.show(t('设备已下线'))
        store.send({ type: 'logoutDevice.succeeded' })
        await loadDevices()
      } else {
        // Returns to the question for the same device, so that the user can try again.
        store.send({ type: 'logoutDevice.failed' })
        toast.show(answer?.message || t('操作失败'))
      }
    },

    async resendVerification(email: string): Promise<void> {
      // The address is checked first: starting without one would leave the phase at `sending` with
      // no request to end it.
      if (!email || !store.send({ type: 'resend.start' })) return
      const giveUp = (text: string | null) => {
        store.send({ type: 'resend.failed' })
        if (text) toast.show(text)
      }
      try {
        let answer = await api.authResendVerification({ email })
        if (wantsSafetyCheck(answer)) {
          const check = await api.requestRecaptchaToken({ action: 'auth_resend_verification' })
          // `giveUp` frees the button at once, without a cooldown. If the user closed the check,
          // there is no text and hence no toast.
          if (!check.ok) return giveUp(t(failedCheckText(check) ?? ''))
          answer = await api.authResendVerification({ email, recaptchaToken: check.token })
        }
        if (!answer.ok) return giveUp(answer.message || t('操作失败'))
        toast.show(t('验证邮件已请求发送'))
        store.send({ type: 'resend.sent', cooldownSeconds: RESEND_COOLDOWN_SECONDS })
      } catch {
        giveUp(t('网络错误，请检查网络连接'))
      }
    },
  }
}

/**
 * Tests the code before the message, because the words matter only for errors about the name: "is
 * too long" yields the length hint there, but not under `server_error`.
 */
function nameFailureText({ code, message }: RequestFailure, t: Translate): string {
  if (code === 'display_name_exists') return t('该昵称已被占用')
  if (code.startsWith('validation_error:display_name')) {
    if (/blank|null/i.test(message)) return t('昵称不能为空')
    if (/wide|long|at most/i.test(message)) return t('昵称最多 8 个汉字或 16 个英文字符')
  }
  return t('昵称修改失败: {{message}}', { message })
}
