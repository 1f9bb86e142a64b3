import { type FiltersEngine, Request } from '@ghostery/adblocker'
import type { FrameScript, Profile, RequestFilter, Unsubscribe, WebRequest } from '#desktop/contract'
import type { PageFeatures } from '#shared/dealer/page-features'

/**
 * Blocks requests of a profile's sites that match the filters, and hides the page elements that the filters
 * name. Returns the function that ends this.
 */
export function enableBlocking(profile: Profile, engine: FiltersEngine): Unsubscribe {
  profile.filterRequests(requestFilter(engine))
  const removeScript = profile.addFrameScript(elementHiding(engine))
  return () => {
    profile.filterRequests(null)
    removeScript()
  }
}

function requestFilter(engine: FiltersEngine): RequestFilter {
  return {
    decide(request) {
      // Never block the page that the user opens, only what that page loads.
      if (request.type === 'document') return null
      const { match, rewrite } = engine.match(toEngineRequest(request))
      if (match) return { outcome: 'blocked' }
      return rewrite?.url ? { outcome: 'redirected', url: rewrite.url } : null
    },
    contentSecurityPolicy: request => engine.getCSPDirectives(toEngineRequest(request)) ?? null,
  }
}

function elementHiding(engine: FiltersEngine): FrameScript {
  return {
    bridge: 'element-hiding',
    answer(features, { url }) {
      const { hostname, domain } = Request.fromRawDetails({ url })
      const { styles } = engine.getCosmeticsFilters({
        url,
        hostname,
        domain,
        ...(features as PageFeatures | null),
        getBaseRules: !features,
        getRulesFromHostname: !features,
        getRulesFromDOM: Boolean(features),
        getInjectionRules: false,
        getExtendedRules: false,
      })
      return styles
    },
  }
}

const ENGINE_TYPES = {
  document: 'main_frame',
  frame: 'sub_frame',
  script: 'script',
  style: 'stylesheet',
  image: 'image',
  font: 'font',
  media: 'media',
  fetch: 'xmlhttprequest',
  ping: 'ping',
  other: 'other',
} as const

const toEngineRequest = ({ url, type, documentUrl }: WebRequest) =>
  Request.fromRawDetails({ url, type: ENGINE_TYPES[type], sourceUrl: documentUrl })
