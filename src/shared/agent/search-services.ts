import type { OwnSearchProvider } from '../settings/vocabulary'

/** The search services for which users can enter their own API key. */
export const SEARCH_SERVICES: Record<OwnSearchProvider, { label: string; origin: string }> = {
  tavily: { label: 'Tavily', origin: 'https://api.tavily.com' },
  brave: { label: 'Brave Search', origin: 'https://api.search.brave.com' },
  exa: { label: 'Exa', origin: 'https://api.exa.ai' },
}
