import { useEffect, useState, useSyncExternalStore } from 'react'
import { useDesktopApi } from '../../base/BridgeGate'
import { AgentConversation } from './agent-conversation'
import type { AgentConversationController } from './controller'

/** The agent's conversations, with functions to change them. Unmounting the component loses the state. */
export function useAgentConversation(): AgentConversationController {
  const api = useDesktopApi()
  const [conversation] = useState(() => new AgentConversation(api))
  useEffect(() => conversation.follow(), [conversation])
  return useSyncExternalStore(conversation.subscribe, conversation.read)
}
