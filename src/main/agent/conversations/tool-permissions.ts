import type { HomeAgentPermissions } from '#shared/settings/schema'

type ToolPolicies = HomeAgentPermissions['toolPolicies']

/** What changes the user's files and notes. */
const APPROVAL_POLICIES: ToolPolicies = {
  bash: 'ask',
  powershell: 'ask',
  write: 'ask',
  edit: 'ask',
  delete_note: 'ask',
}

/** The tools that a turn does without. No page can ask for an approval yet, so those that need one are among them. */
export function withheldTools({ mode, toolPolicies }: HomeAgentPermissions): string[] {
  const policies = mode === 'approval' ? { ...APPROVAL_POLICIES, ...toolPolicies } : toolPolicies
  return Object.keys(policies).filter(name => policies[name] !== 'allow')
}
