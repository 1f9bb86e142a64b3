import { useEffect } from 'react'
import type { AgentWindowSnapshot } from '#shared/snapshot/records'
import { useAgentConversation } from '../conversation/useAgentConversation'
import { AgentWindowFrame } from './AgentWindowFrame'

/** The agent's small window. It shows one conversation, which the main process selects. */
export function AgentWindowView({ snapshot }: { snapshot: AgentWindowSnapshot }) {
  const { conversationId } = snapshot
  const agent = useAgentConversation()
  const { openConversation } = agent
  useEffect(() => {
    if (conversationId !== null) void openConversation(conversationId)
  }, [conversationId, openConversation])
  return <AgentWindowFrame snapshot={snapshot} agent={agent} />
}
