import type { Feature } from '../base/feature'
import { mainState } from '../base/state'
import { windowLoss } from '../base/windows/recovery'
import { relayoutForDisplayChange } from './hud-placement'
import { recoverHudWindow } from './hud-window'

/** What the user sees of a dictation, above whatever application it goes to. */
export const hudFeature: Feature = {
  name: 'hud',
  displaysChanged: relayoutForDisplayChange,
  woke() {
    const loss = windowLoss(mainState.hudWindow)
    if (loss) recoverHudWindow(loss)
  },
}
