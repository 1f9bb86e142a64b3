import type { PageEvents } from '#shared/ipc/contract'

export type AgentEvents = Pick<PageEvents, 'agentConversationChanged' | 'agentStreamDelta' | 'agentError'>

/** Sends one of the agent's events to the pages. */
export type EmitAgentEvent = <Name extends keyof AgentEvents>(event: Name, payload: AgentEvents[Name]) => void
