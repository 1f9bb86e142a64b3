import { clearHudNotice } from '../base/notices'
import type { RequestHandlers } from '../base/requests'
import { mainState } from '../base/state'
import { applyMainWindowSizing, showMainWindow } from './windows/reveal'

export const shellRequests: RequestHandlers = {
  dismissHudNotice: () => clearHudNotice({ broadcast: true }),
  setMainWindowCompact(page, isCompact) {
    const { mainWindow } = mainState
    if (mainWindow?.page === page) applyMainWindowSizing(mainWindow, isCompact)
  },
  showMainWindow: () => void showMainWindow(),
}
