import type { UserSettings } from '#shared/settings/schema'
import {
  type DealerSearchSource,
  isDealerBrowserSourceId,
  MAX_ENABLED_DEALER_SOURCES,
} from '#shared/settings/vocabulary'

type SourceSettings = Pick<UserSettings, 'dealerOpenMode' | 'dealerSources' | 'dealerBrowserSources'>

export function enabledSourcesInOrder(sources: readonly DealerSearchSource[]): DealerSearchSource[] {
  return sources.filter(({ enabled }) => enabled).sort((one, other) => one.order - other.order)
}

/** Returns the sites that get the next question, either in the browser or in the workspace. */
export function sourcesForOpenMode(settings: SourceSettings): DealerSearchSource[] {
  const { dealerOpenMode, dealerSources, dealerBrowserSources } = settings
  const sources =
    dealerOpenMode === 'browser'
      ? dealerBrowserSources.filter(({ id }) => isDealerBrowserSourceId(id))
      : dealerSources
  return enabledSourcesInOrder(sources).slice(0, MAX_ENABLED_DEALER_SOURCES)
}
