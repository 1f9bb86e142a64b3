import type { AgentConversationState } from '../conversation/controller'

/** Where the user is on the home page: at its start, in a conversation, or about to begin a new one. */
export type HomePlace = 'start' | 'conversation' | 'new'

/**
 * True when the home page shows the open conversation instead of its start. The page also opens conversations
 * that run in other windows. After the user has asked for a new one, it shows such a conversation only while
 * the agent has a question there.
 */
export function showsConversation(
  place: HomePlace,
  { activeConversationId, record, sending }: AgentConversationState,
): boolean {
  const items = record?.items ?? []
  const isAsked = items.some(item => item.role === 'interaction' && item.status === 'pending')
  if (place === 'new' && !isAsked) return false
  return place === 'conversation' || sending || activeConversationId !== null || items.length > 0
}
