import type { HomeAgentPermissions } from '#shared/settings/schema'

/** What reaches beyond the conversation and its notes. */
const ASKED_FIRST = ['bash', 'write', 'edit', 'remember_context', 'update_app_settings', 'web_fetch']
/** For those who want to be asked more often. */
const ASKED_FIRST_WITH_APPROVAL = [...ASKED_FIRST, 'delete_note']

/** Whether an agent may use the tool, has to ask first, or isn't even offered it. The user's own word on a tool counts first. */
export function policyFor(
  toolName: string,
  { mode, toolPolicies }: HomeAgentPermissions,
): HomeAgentPermissions['toolPolicies'][string] {
  const askedFirst = mode === 'approval' ? ASKED_FIRST_WITH_APPROVAL : ASKED_FIRST
  return toolPolicies[toolName] ?? (askedFirst.includes(toolName) ? 'ask' : 'allow')
}
