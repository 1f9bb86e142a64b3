import type { HomeAgentPermissions } from '#shared/settings/schema'

/** Tools that ask for consent by default, since they affect more than the conversation and the notes. */
const ASKED_FIRST = ['bash', 'write', 'edit', 'remember_context', 'update_app_settings', 'web_fetch']
/** Tools that ask for consent when the user has chosen to be asked more often. */
const ASKED_FIRST_WITH_APPROVAL = [...ASKED_FIRST, 'delete_note']

/**
 * Whether an agent may use a tool, has to ask first, or doesn't get it. The user's setting for this tool
 * counts first.
 */
export function policyFor(
  toolName: string,
  { mode, toolPolicies }: HomeAgentPermissions,
): HomeAgentPermissions['toolPolicies'][string] {
  const askedFirst = mode === 'approval' ? ASKED_FIRST_WITH_APPROVAL : ASKED_FIRST
  return toolPolicies[toolName] ?? (askedFirst.includes(toolName) ? 'ask' : 'allow')
}
