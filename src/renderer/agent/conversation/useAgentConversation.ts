import { useEffect, useState, useSyncExternalStore } from 'react'
import { useDesktopApi } from '../../base/BridgeGate'
import { AgentConversation } from './agent-conversation'
import type { AgentConversationController } from './controller'

/**
 * The state of the agent's conversations, and functions to change it. The state is lost when the component
 * unmounts.
 */
export function useAgentConversation(): AgentConversationController {
  const api = useDesktopApi()
  const [conversation] = useState(() => new AgentConversation(api))
  useEffect(() => conversation.follow(), [conversation])
  return useSyncExternalStore(conversation.subscribe, conversation.read)
}
