import type { OwnSearchProvider } from '../settings/vocabulary'

/** The search services that users may bring a key for. */
export const SEARCH_SERVICES: Record<OwnSearchProvider, { label: string; origin: string }> = {
  tavily: { label: 'Tavily', origin: 'https://api.tavily.com' },
  brave: { label: 'Brave Search', origin: 'https://api.search.brave.com' },
  exa: { label: 'Exa', origin: 'https://api.exa.ai' },
}
