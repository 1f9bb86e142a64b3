import { getDesktop } from '../base/desktop'
import { mt } from '../base/language'
import { platformName } from '../base/platform'
import { liveSession } from '../base/running-session'
import { mainState } from '../base/state'
import { trayIconPath } from '../base/windows/icons'
import { startDictation, stopDictation } from './menu-commands'
import { showMainWindow } from './windows/reveal'

export function createTray(platform = platformName()): void {
  if (mainState.tray) return
  const { app, menus } = getDesktop()
  mainState.tray = menus.createTray({
    icon: trayIconPath(platform),
    template: platform === 'macos',
    tooltip: app.isPackaged ? 'Nuvra' : 'Nuvra(dev)',
  })
  mainState.tray.onClick(() => showMainWindow())
  updateTrayMenu()
}

export function updateTrayMenu(): void {
  const isSignedIn = mainState.lastBroadcastedSnapshot?.auth.status === 'authenticated'
  const hasSession = liveSession() !== null
  mainState.tray?.setMenu([
    { label: mt('显示主窗口'), click: () => showMainWindow() },
    {
      label: hasSession ? mt('停止听写') : mt('开始听写'),
      enabled: hasSession || isSignedIn,
      click: toggleDictation,
    },
    { type: 'separator' },
    { label: mt('退出 Nuvra'), click: () => getDesktop().app.quit() },
  ])
}

/**
 * Starts or stops a dictation by the state at the time of the click: the menu may have been open for a while.
 */
function toggleDictation(): void {
  if (liveSession()) stopDictation('[nuv] tray stopSession error')
  else startDictation('[nuv] tray startSession error')
}
