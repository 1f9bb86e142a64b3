// The helper process of the parallel search, whose code name is "dealer". It runs beside the application with
// a browser of its own and shows outside sites side by side. The application starts it for a search and sends
// it commands. It ends with its last window, with the application, or when no question follows.
import type { Desktop } from '#desktop/contract'
import { dealerStateSchema } from '#shared/dealer/records'
import { installDesktop } from '../main/base/desktop'
import { leaveFailuresToParent, logError } from '../main/base/log'
import { restrictToOwner } from '../main/base/private-folder'
import { installSafeConsole } from '../main/base/safe-console'
import { rendererUrl } from '../main/base/windows/address'
import { dispatchDealerCommand } from './connection/dispatch'
import { readLaunch } from './connection/launch'
import { registerDealerHelperIpc } from './connection/page-channels'
import { watchParent } from './connection/parent-watch'
import { connectDealerSocket } from './connection/socket'
import { hasFixtureSites, installFixtureSites } from './fixture'
import { showPaneContextMenu } from './input/context-menu'
import { handleDealerKeyboardShortcut } from './input/shortcuts'
import { dealerIconPath, installMenus } from './menus'
import { closeFocusedPane } from './panes/closing'
import { sendSnapshotToShell } from './workspace/snapshots'
import { DealerWindowManager } from './workspace/window-manager'

const NOT_STARTED_BY_THE_APPLICATION = 2
const COPIES_TAKEN_WITHIN_MS = 3_000

export async function startDealerHelper(desktop: Desktop): Promise<void> {
  const launch = readLaunch(process.env)
  if (!launch) process.exit(NOT_STARTED_BY_THE_APPLICATION)
  const { theme: firstTheme } = launch
  installDesktop(desktop)
  installSafeConsole({ silence: desktop.app.isPackaged })
  leaveFailuresToParent()
  process.on('uncaughtException', error => logError('[dealer-helper] uncaught exception', error))
  process.on('unhandledRejection', reason => logError('[dealer-helper] unhandled rejection', reason))

  const { app, messages, schemes } = desktop
  if (hasFixtureSites()) installFixtureSites(schemes)
  // The folder holds the user's questions and sign-ins on the sites: only the user may read it.
  restrictToOwner(app.folder('user-data'))
  const ready = app.whenReady()
  let manager: DealerWindowManager | null = null
  // Until the browser is ready, the process exits without any clean-up: there are no windows yet.
  let quit = (): void => process.exit()
  // Connects before the browser is ready: the browser can take longer to start than the application waits for
  // a connection. All commands but `shutdown` are run once the browser is ready.
  const sendDealerEvent = connectDealerSocket(launch.socketPath, {
    async onCommand(command, id) {
      if (command.kind !== 'shutdown') await ready
      dispatchDealerCommand(command, id, {
        sendDealerEvent,
        manager: () => manager,
        getDealerWindowManager,
        quit,
      })
    },
    onClosed: () => quit(),
  })
  watchParent(launch.parentPid, () => quit())
  try {
    await ready
  } catch (error) {
    logError('[dealer-helper] no window can be shown', error)
    process.exit(1)
  }

  quit = () => app.quit()
  installMenus(desktop, {
    closeFocusedPane() {
      if (manager) closeFocusedPane(manager)
    },
  })
  app.onLastWindowClosed(() => {
    sendDealerEvent({ kind: 'windows-closed' })
    // The application ends this process once it has saved what the user copied here. If it doesn't, quit.
    setTimeout(quit, COPIES_TAKEN_WITHIN_MS)
  })

  function getDealerWindowManager(): DealerWindowManager {
    if (manager) return manager
    const created = new DealerWindowManager({
      shellEntryUrl: rendererUrl('dealer-workspace'),
      overlayEntryUrl: rendererUrl('dealer-overlay'),
      iconPath: dealerIconPath(app),
      firstTheme,
      onDidChange() {
        const { data: state, error } = dealerStateSchema.safeParse(created.getState())
        if (state) sendDealerEvent({ kind: 'state-changed', state })
        else logError('[dealer-helper] failed to serialize state', error)
        sendSnapshotToShell(created)
      },
      onSendSelectionToNotes: payload => sendDealerEvent({ kind: 'send-to-notes', payload }),
      onKey: (sourceId, event, input) => handleDealerKeyboardShortcut(created, sourceId, event, input),
      onMenuWanted: (group, target) => showPaneContextMenu(created, group, target),
    })
    registerDealerHelperIpc(messages, created)
    manager = created
    return created
  }
}
