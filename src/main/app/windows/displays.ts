import { mainLog } from '../../base/log'
import { mainState } from '../../base/state'
import { isWindowAlive, placeHud, resetHudPlacement } from '../../hud/hud-window'

/** Displays came, went or changed: everything that stands at a place of its own is put there again. */
export function relayoutForDisplayChange(): void {
  const { hudWindow, hudVisible } = mainState
  resetHudPlacement()
  placeHud({ force: true })
  if (hudVisible && isWindowAlive(hudWindow)) {
    mainLog(`[nuv][hud] display geometry changed bounds=${JSON.stringify(hudWindow.bounds())}`)
  }
}
