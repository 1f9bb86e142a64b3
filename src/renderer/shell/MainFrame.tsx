import { UpdateToastBridge } from '../updates/UpdateToastBridge'
import { MainToastBridge } from './MainToastBridge'
import { RetainedView } from './RetainedView'
import { Sidebar } from './Sidebar'
import { useFrameNavigation } from './useFrameNavigation'
import { VIEWS } from './views'
import './MainFrame.css'

/** Where a signed-in user works: the sidebar, and beside it one view at a time. */
export function MainFrame() {
  const { view, show, create } = useFrameNavigation()
  return (
    <div className="frame">
      <UpdateToastBridge />
      <MainToastBridge />
      {VIEWS.length > 1 && <Sidebar activeView={view} onShow={show} onCreate={create} />}
      <main className="frame__surface">
        {VIEWS.map(({ id, View }) => (
          <RetainedView key={id} active={id === view}>
            <View />
          </RetainedView>
        ))}
      </main>
    </div>
  )
}
