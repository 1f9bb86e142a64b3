import type { DealerWindowManager } from '../workspace/window-manager'

/** A site that has just been opened lies above everything else. */
export function ensureOverlayOnTop({ overlayView, nativeOpCounters }: DealerWindowManager): void {
  if (!overlayView || overlayView.page.isDestroyed()) return
  overlayView.moveToTop()
  nativeOpCounters.nativeRestacks += 1
}
