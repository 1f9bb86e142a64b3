/**
 * Tools for notes, settings, the memory, the web, connected services, questions to the user and sub-agents.
 */
export const AGENT_TOOL_NAMES = [
  'list_notes',
  'read_note',
  'search_notes',
  'create_note',
  'update_note',
  'delete_note',
  'get_app_settings',
  'update_app_settings',
  'read_memory',
  'remember_context',
  'web_search',
  'web_fetch',
  'notion_search',
  'gmail_search',
  'google_calendar_list',
  'ask_user',
  'delegate_task',
] as const
export type AgentToolName = (typeof AGENT_TOOL_NAMES)[number]

/** Tools for the user's files and for commands. Their results are plain text. */
export const WORKSPACE_TOOL_NAMES = ['read', 'ls', 'find', 'grep', 'edit', 'write', 'bash'] as const
export type WorkspaceToolName = (typeof WORKSPACE_TOOL_NAMES)[number]
