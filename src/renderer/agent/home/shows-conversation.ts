import type { AgentConversationState } from '../conversation/controller'

/** Where the user has gone: into a conversation, or away from one to begin another. */
export type HomePlace = 'start' | 'conversation' | 'new'

/**
 * Whether the conversation is shown rather than the start. Conversations go on elsewhere too, and the page takes them up:
 * who has just asked for a new one sees of them only a question that waits for an answer.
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
