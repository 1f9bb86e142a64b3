import type { UserSettings } from '#shared/settings/schema'
import { useDesktopApi } from '../base/snapshots'
import { MainToastBridge, UpdateToastBridge } from '../widgets/toast-bridges'
import { HomeView } from './HomeView'
import { RetainedView } from './RetainedView'
import { Sidebar } from './Sidebar'
import { useFrameNavigation } from './useFrameNavigation'
import { hasViews } from './view-loaders'
import './MainFrame.css'

/** Where a signed-in user works: the sidebar, and beside it one view at a time. The settings are the user's draft. */
export function MainFrame({ settings }: { settings: UserSettings }) {
  const { view, show, create } = useFrameNavigation(useDesktopApi())
  return (
    <div className="frame">
      <UpdateToastBridge />
      <MainToastBridge />
      {hasViews && <Sidebar activeView={view} onShow={show} onCreate={create} />}
      <main className="frame__surface">
        <RetainedView active={view === 'notes'}>
          <HomeView settings={settings} />
        </RetainedView>
      </main>
    </div>
  )
}
