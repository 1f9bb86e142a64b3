import { useEffect, useMemo } from 'react'
import { useDesktopApi } from '../../base/BridgeGate'
import { useI18n } from '../../base/i18n'
import { useReducerStore } from '../../base/useReducerStore'
import { Spinner } from '../../widgets/Spinner'
import { useToast } from '../../widgets/toasts'
import { useEverySecond } from '../useEverySecond'
import { accountActions } from './account-actions'
import { accountViewReducer, INITIAL_ACCOUNT_VIEW } from './account-view-state'
import { DevicesGroup } from './DevicesGroup'
import { ProfileGroup } from './ProfileGroup'
import './AccountView.css'

/** The account screen: the user's profile, and the devices on which they are signed in. */
export function AccountView() {
  const api = useDesktopApi()
  const toast = useToast()
  const { t } = useI18n()
  const [state, store] = useReducerStore(() => INITIAL_ACCOUNT_VIEW, accountViewReducer)
  const actions = useMemo(() => accountActions({ api, store, toast, t }), [api, store, toast, t])

  // Loads the devices each time the screen is shown, not only the first time.
  useEffect(() => void actions.loadDevices(), [actions])
  useStickyLoadingToast(state.devices.phase === 'loading', t('加载中...'))
  useEverySecond(state.resend.phase === 'cooldown', () => store.send({ type: 'resend.tick' }))

  return (
    <>
      <ProfileGroup nameEdit={state.nameEdit} resend={state.resend} send={store.send} actions={actions} />
      <DevicesGroup
        devices={state.devices}
        deviceLogout={state.deviceLogout}
        send={store.send}
        actions={actions}
      />
    </>
  )
}

/** No toast appears when the page has loaded its data within this time. */
const NOTICEABLE_MS = 300

/** Shows a toast while the page is loading data. */
function useStickyLoadingToast(isLoading: boolean, text: string): void {
  const toast = useToast()
  useEffect(() => {
    if (!isLoading) return
    let id: number | undefined
    const timer = setTimeout(() => {
      id = toast.show(text, { closable: false, icon: <Spinner /> })
    }, NOTICEABLE_MS)
    return () => {
      clearTimeout(timer)
      if (id !== undefined) toast.dismiss(id)
    }
  }, [isLoading, text, toast])
}
