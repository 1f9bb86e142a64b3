import type { DealerWindowManager } from '../workspace/window-manager'

/** Raises the overlay above all sites. Needed after a site was opened, which lies above everything else. */
export function ensureOverlayOnTop({ overlayView, nativeOpCounters }: DealerWindowManager): void {
  if (!overlayView || overlayView.page.isDestroyed()) return
  overlayView.moveToTop()
  nativeOpCounters.nativeRestacks += 1
}
