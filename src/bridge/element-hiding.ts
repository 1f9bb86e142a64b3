// Runs in each frame of an outside site, and hides what the user's filter lists name there.
import { DOMMonitor } from '@ghostery/adblocker-content'
import type { PageFeatures } from '#shared/dealer/page-features'

/** Answers the style sheet that hides; null once nothing is to be hidden any more. Without features the one for the site. */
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
