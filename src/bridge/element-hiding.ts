// Runs in each frame of an outside site and hides the elements that the user's filter lists name.
import { DOMMonitor } from '@ghostery/adblocker-content'
import type { PageFeatures } from '#shared/dealer/page-features'

/**
 * Asks the application for a style sheet that hides elements: those with these classes, links and ids, or
 * with `null` those that the filters name for the whole site. Resolves to `null` once blocking is off.
 */
declare function askShell(features: PageFeatures | null): Promise<string | null>

async function hide(features: PageFeatures | null): Promise<void> {
  const styles = await askShell(features)
  if (styles === null) monitor.stop()
  if (!styles) return
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(styles)
  document.adoptedStyleSheets.push(sheet)
}

const monitor = new DOMMonitor(update => {
  if (update.type === 'features') hide(update)
})

function watch(): void {
  monitor.queryAll(window)
  monitor.start(window)
}

hide(null)
if (document.readyState === 'loading') addEventListener('DOMContentLoaded', watch, { once: true })
else watch()
