import type { AgentSource } from '../turn/turn'
import { askUserTool } from './ask-user'
import { delegateTool } from './delegate-task'
import type { AgentToolEnvironment } from './environment'
import { memoryTools } from './memory-tools'
import { noteTools } from './note-tools'
import { settingsTools } from './settings-tools'
import type { AgentTool, AgentToolDefinition, Delegate } from './tool'
import { webTools } from './web-tools'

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

interface AgentToolOwner {
  environment: AgentToolEnvironment
  source: AgentSource
  delegate: Delegate
}

/** The tools of one agent, in the order of their names above. */
export function buildAgentTools({ environment, source, delegate }: AgentToolOwner): AgentTool[] {
  const tools: Record<(typeof AGENT_TOOL_NAMES)[number], AgentToolDefinition> = {
    ...noteTools(environment),
    ...settingsTools(environment),
    ...memoryTools(environment),
    ...webTools(environment),
    ask_user: askUserTool(environment, source),
    delegate_task: delegateTool(delegate),
  }
  return AGENT_TOOL_NAMES.map(name => ({ name, ...tools[name] }))
}
