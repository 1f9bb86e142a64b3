import type { Desktop } from '#desktop/contract'
import type { Feature } from '../base/feature'
import { InstalledApps } from './catalog'

/** Lists the installed applications, for settings that apply only to some of them. */
export function installedAppsFeature(desktop: Pick<Desktop, 'app' | 'images'>): Feature {
  const installed = new InstalledApps(desktop)
  return {
    name: 'installed applications',
    requests: {
      listInstalledApps: installed.loadInstalledApps,
      getInstalledAppIcon: (_page, identifier) => installed.resolveInstalledAppIcon(identifier),
    },
  }
}
