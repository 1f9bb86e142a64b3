import type { Feature } from '../base/feature'
import { mainState } from '../base/state'
import { windowLoss } from '../base/windows/recovery'
import { relayoutForDisplayChange } from './hud-placement'
import { recoverHudWindow } from './hud-window'

/** The HUD: a small pill above all applications that shows the running dictation. */
export const hudFeature: Feature = {
  name: 'hud',
  displaysChanged: relayoutForDisplayChange,
  woke() {
    const loss = windowLoss(mainState.hudWindow)
    if (loss) recoverHudWindow(loss)
  },
}
