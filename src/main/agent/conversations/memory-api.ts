import { agentMemorySchema } from '#shared/agent/records'
import type { AgentFetch } from '../model/agent-fetch'
import { acceptAnswer, readAnswer } from '../model/read-answer'
import type { AgentMemoryApi } from '../tools/environment'

const PATH = '/v1/agent/memory'

/** Requests for the agent's memory of the user that the back end stores. */
export function createMemoryApi(agentFetch: AgentFetch): AgentMemoryApi {
  return {
    get: async request => readAnswer(await agentFetch(PATH, request), agentMemorySchema),
    async put({ memory, isEnabled }, request) {
      const body = { memory, is_enabled: isEnabled }
      return readAnswer(await agentFetch(PATH, { ...request, method: 'PUT', body }), agentMemorySchema)
    },
    async delete() {
      await acceptAnswer(await agentFetch(PATH, { method: 'DELETE' }))
      return agentMemorySchema.parse({})
    },
  }
}
