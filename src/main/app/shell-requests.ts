import type { RequestHandlers } from '../base/requests'
import { mainState } from '../base/state'
import { clearHudNotice } from '../hud/notices'
import { applyMainWindowSizing } from './windows/reveal'

export const shellRequests: RequestHandlers = {
  dismissHudNotice: () => clearHudNotice({ broadcast: true }),
  setMainWindowCompact(page, isCompact) {
    const { mainWindow } = mainState
    if (mainWindow?.page === page) applyMainWindowSizing(mainWindow, isCompact)
  },
}
