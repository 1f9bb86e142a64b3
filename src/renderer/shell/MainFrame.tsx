/*
 * Lays out the window around a single `destination`, which the sidebar changes through `show` and
 * `create`. Each entry of `VIEWS` has a retained slot of its own, and only the slot whose id
 * matches the destination is active. Contexts tell the view inside a slot which destination was
 * requested, whether it is shown and its number from `creations`. Effects of hidden views are
 * suspended unless the entry says that it works while hidden.
 */
import { useEffect } from 'react'
import { useDesktopApi } from '../base/BridgeGate'
import { LoadedView } from '../base/LoadedView'
import { RequestedTabProvider, ViewCreationProvider, ViewShownProvider } from '../base/view-state'
import { UpdateNews } from '../updates/UpdateNews'
import { RetainedView } from '../widgets/RetainedView'
import { useToast } from '../widgets/toasts'
import { DesktopQuestionsDialog } from './DesktopQuestionsDialog'
import { Sidebar } from './Sidebar'
import { useFrameNavigation } from './useFrameNavigation'
import { VIEWS } from './views'
import './MainFrame.css'

/** The main window of a signed-in user: the sidebar, and beside it one view at a time. */
export function MainFrame() {
  const { destination, show, create, creations } = useFrameNavigation()
  const { view } = destination
  return (
    <div className="frame">
      <UpdateNews />
      <MainToastBridge />
      <DesktopQuestionsDialog />
      <Sidebar activeView={view} onShow={show} onCreate={create} />
      <main className="frame__surface">
        <RequestedTabProvider value={destination}>
          {VIEWS.map(({ id, code, worksWhileHidden }) => (
            <RetainedView key={id} active={id === view} suspendEffects={!worksWhileHidden}>
              <ViewShownProvider value={id === view}>
                <ViewCreationProvider value={creations[id] ?? 0}>
                  <LoadedView code={code} />
                </ViewCreationProvider>
              </ViewShownProvider>
            </RetainedView>
          ))}
        </RequestedTabProvider>
      </main>
    </div>
  )
}

/** Shows messages from the main process as toasts. */
function MainToastBridge() {
  const toast = useToast()
  const api = useDesktopApi()
  // Lives as long as the frame does, so this listener is absent during sign-in and set-up.
  useEffect(() => api.onToast(message => void toast.show(message)), [api, toast])
  return null
}
