import type { AgentProbeFailure, AgentSearchProbeResult } from '#shared/agent/model'
import {
  agentApiKeyUpdateSchema,
  agentModelConfigPatchSchema,
  searchProviderSelectSchema,
} from '#shared/settings/agent-schema'
import type { AgentSecretSlot } from '#shared/settings/vocabulary'
import type { RequestHandlers } from '../../base/requests'
import { probeFailure } from '../model/provider-errors'
import { normalizeBaseUrl } from './base-url'
import type { AgentModelConfigStore, SearchCredentials } from './model-config-store'
import { probeByokModel } from './model-probe'
import { AgentSecretError } from './sealed-secret'

interface AgentModelRequestsOptions {
  config: AgentModelConfigStore
  /** Sends requests to services that the user reaches with their own key. */
  fetch: typeof fetch
  testSearchKey(credentials: SearchCredentials): Promise<AgentSearchProbeResult>
}

/**
 * Requests from pages about the user's own model and search provider. The connection tests use the stored
 * settings, so a page has to save the user's input first.
 */
export function agentModelRequests({
  config,
  fetch: fetchImpl,
  testSearchKey,
}: AgentModelRequestsOptions): RequestHandlers {
  return {
    agentModelConfigGet: () => config.view(),
    agentModelConfigUpdate: async (_page, patch) => config.update(agentModelConfigPatchSchema.parse(patch)),
    async agentModelConfigSetSecret(_page, request) {
      const { slot, key } = agentApiKeyUpdateSchema.parse(request)
      return config.setSecret(slot, key)
    },

    async agentModelTest() {
      const { byok } = await config.view()
      const baseUrl = normalizeBaseUrl(byok.baseUrl)
      if (!baseUrl) return probeFailure('invalid_url')
      const apiKey = await readAgentSecretForTest(config, 'model')
      if (typeof apiKey !== 'string') return apiKey
      const model = byok.model.trim()
      if (!model) return probeFailure('missing_model')
      return probeByokModel({ baseUrl, apiKey, model, fetchImpl })
    },

    async agentSearchTest(_page, request) {
      const { provider } = searchProviderSelectSchema.parse(request)
      const apiKey = await readAgentSecretForTest(config, provider)
      return typeof apiKey === 'string' ? testSearchKey({ provider, apiKey }) : apiKey
    },
  }
}

async function readAgentSecretForTest(
  config: AgentModelConfigStore,
  slot: AgentSecretSlot,
): Promise<string | AgentProbeFailure> {
  try {
    return (await config.readSecret(slot)) ?? probeFailure('missing_key')
  } catch (error) {
    if (!(error instanceof AgentSecretError)) throw error
    // Treat an API key that can't be decrypted like a missing one: the user has to enter it again.
    return probeFailure(error.code === 'decrypt_failed' ? 'missing_key' : error.code)
  }
}
