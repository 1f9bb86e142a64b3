// Creates the services of the agent and connects them. This module is loaded when the user first needs the
// agent.
import { homedir } from 'node:os'
import path from 'node:path'
import type { Desktop } from '#desktop/contract'
import type { AgentModelSource } from '#shared/settings/vocabulary'
import type { AuthStore } from '../backend/auth-store'
import type { AuthorizedClient } from '../backend/authorized-client'
import { AgentChatService } from './conversations/chat-service'
import { type ConversationApi, createConversationApi } from './conversations/conversation-api'
import { createMemoryApi } from './conversations/memory-api'
import { ConversationRecordStore } from './conversations/record-store'
import type { EmitAgentEvent } from './events'
import { type AgentFetch, createAgentFetch } from './model/agent-fetch'
import { createTurnModel } from './model/turn-model'
import { agentNetFetch } from './net-fetch'
import type { AgentModelConfigStore } from './settings/model-config-store'
import { ByokPersonalizationStore } from './settings/personalization-store'
import { buildAgentTools } from './tools/agent-tools'
import { type AgentAppServices, createAgentAppApi } from './tools/app-api'
import type { AgentMemoryApi, AgentToolApi } from './tools/environment'
import { AgentRuntimeHost } from './turn/runtime-host'
import { createLocalWebFetch } from './web/local-fetch'
import { withLocalWebFetch } from './web/local-first-fetch'
import { withOwnSearchProvider } from './web/own-search'
import { createAgentToolApi } from './web/tool-api'

export interface AgentServices extends AgentAppServices {
  desktop: Pick<Desktop, 'app' | 'vault'>
  /** Sends requests to the back end in the name of the signed-in user. */
  client: AuthorizedClient
  signIn: Pick<AuthStore, 'read'>
}

interface AgentOptions extends AgentServices {
  modelConfig: AgentModelConfigStore
  emit: EmitAgentEvent
}

export interface Agent {
  chat: AgentChatService
  conversationApi: ConversationApi
  toolApi: AgentToolApi
  personalization: ByokPersonalizationStore
  /**
   * Returns the agent's memory of the user: a local file for the user's own model, otherwise the back end's.
   * Without `source`, the model that is chosen in the settings decides.
   */
  memoryApiFor(source?: AgentModelSource): Promise<AgentMemoryApi>
}

export function createAgent({ desktop, client, modelConfig, emit, ...appServices }: AgentOptions): Agent {
  const folder = path.join(desktop.app.folder('user-data'), 'home-agent')
  const agentFetch = createAgentFetch(client)
  const conversationApi = createConversationApi(agentFetch)
  const memoryApi = createMemoryApi(agentFetch)
  const toolApi = createToolApi(agentFetch, modelConfig)
  const personalization = new ByokPersonalizationStore(path.join(folder, 'byok-personalization.json'), () =>
    new Date().toISOString(),
  )
  const runtime = new AgentRuntimeHost({
    createModel: ({ modelRoute: route, promptVariables }) =>
      createTurnModel({ route, promptVariables, agentFetch }),
    buildTools: buildAgentTools,
    workspaceDir: homedir(),
  })
  const chat = new AgentChatService({
    records: new ConversationRecordStore(path.join(folder, 'conversations')),
    conversationApi,
    memoryApi,
    personalization,
    modelConfig,
    toolApi,
    appApi: createAgentAppApi(appServices),
    runtime,
    readPermissions: async () => (await appServices.settings.read()).homeAgentPermissions,
    directFetch: agentNetFetch,
    emit,
  })
  return {
    chat,
    conversationApi,
    toolApi,
    personalization,
    memoryApiFor: async source =>
      (source ?? (await modelConfig.getSource())) === 'byok' ? personalization : memoryApi,
  }
}

function createToolApi(agentFetch: AgentFetch, modelConfig: AgentModelConfigStore): AgentToolApi {
  // If the settings name the user's own model, don't let the back end fetch pages: it must not learn of them.
  const mayAskBackend = async () => (await modelConfig.getSource().catch(() => 'nuv')) === 'nuv'
  const toolApi = withLocalWebFetch(createAgentToolApi(agentFetch), createLocalWebFetch(), mayAskBackend)
  return withOwnSearchProvider(toolApi, () => modelConfig.resolveSearchCredentials(), agentNetFetch)
}
