import type { AppSnapshot } from '#shared/records/snapshot'
import type { UserSettings } from '#shared/settings/schema'
import type { PageApi } from '../bridge/desktop-api'
import { MainToastBridge, UpdateToastBridge } from '../widgets/toast-bridges'
import { HomeView } from './HomeView'
import { RetainedView } from './RetainedView'
import { Sidebar } from './Sidebar'
import { useFrameNavigation } from './useFrameNavigation'
import { hasViews } from './view-loaders'
import './MainFrame.css'

interface MainFrameProps {
  api: PageApi
  snapshot: AppSnapshot
  /** The user's draft. */
  settings: UserSettings
}

/** Where a signed-in user works: the sidebar, and beside it one view at a time. */
export function MainFrame({ api, snapshot, settings }: MainFrameProps) {
  const { view, show, create } = useFrameNavigation(api)
  return (
    <div className="frame">
      <UpdateToastBridge update={snapshot.update} api={api} />
      <MainToastBridge api={api} />
      {hasViews && <Sidebar activeView={view} auth={snapshot.auth} onShow={show} onCreate={create} />}
      <main className="frame__surface">
        <RetainedView active={view === 'notes'}>
          <HomeView settings={settings} />
        </RetainedView>
      </main>
    </div>
  )
}
