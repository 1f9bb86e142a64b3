import { useEffect } from 'react'
import type { AgentWindowSnapshot } from '#shared/snapshot/records'
import { useAgentConversation } from '../conversation/useAgentConversation'
import { AgentWindowFrame } from './AgentWindowFrame'

/** The small window of one conversation, which the process behind the page chooses. */
export function AgentWindowView({ snapshot }: { snapshot: AgentWindowSnapshot }) {
  const { conversationId } = snapshot
  const agent = useAgentConversation()
  const { openConversation } = agent
  useEffect(() => {
    if (conversationId !== null) void openConversation(conversationId)
  }, [conversationId, openConversation])
  return <AgentWindowFrame snapshot={snapshot} agent={agent} />
}
