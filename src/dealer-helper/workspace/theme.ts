import { type ResolvedTheme, resolveTheme } from '../../main/base/windows/appearance'
import type { DealerWindowManager } from './window-manager'

/** Background colours of a site until its page has painted. */
const PANE_BACKGROUND_COLORS: Record<ResolvedTheme, string> = { light: '#ffffff', dark: '#1c1e24' }

export function getResolvedRendererTheme({ latestSnapshot, options }: DealerWindowManager): ResolvedTheme {
  return resolveTheme(latestSnapshot?.settings.theme ?? options.firstTheme)
}

export function getPaneViewBackgroundColor(manager: DealerWindowManager): string {
  return PANE_BACKGROUND_COLORS[getResolvedRendererTheme(manager)]
}

export function syncPaneViewBackgroundColors(manager: DealerWindowManager): void {
  const color = getPaneViewBackgroundColor(manager)
  for (const { pageView } of manager.groups) {
    if (!pageView.page.isDestroyed()) pageView.setBackgroundColor(color)
  }
}
