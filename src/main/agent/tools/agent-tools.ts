/*
 * Merges the definitions from the tool factories into one table and turns it into the list of
 * tools for one agent. Most tools get just the environment; the source goes only to the tool that
 * asks the user, and the delegate function only to the one that hands on a task.
 */
import { AGENT_TOOL_NAMES, type AgentToolName } from '#shared/agent/tool-names'
import type { AgentSource } from '../turn/turn'
import { askUserTool } from './ask-user'
import { delegateTool } from './delegate-task'
import type { AgentToolEnvironment } from './environment'
import { memoryTools } from './memory-tools'
import { noteTools } from './note-tools'
import { settingsTools } from './settings-tools'
import type { AgentTool, AgentToolDefinition, Delegate } from './tool'
import { webTools } from './web-tools'

interface AgentToolOwner {
  environment: AgentToolEnvironment
  source: AgentSource
  delegate: Delegate
}

/** Creates the tools of one agent, in the order of `AGENT_TOOL_NAMES`. */
export function buildAgentTools({ environment, source, delegate }: AgentToolOwner): AgentTool[] {
  // The type demands a definition for every name, so a new tool name doesn't compile until it has
  // one here.
  const tools: Record<AgentToolName, AgentToolDefinition> = {
    ...noteTools(environment),
    ...settingsTools(environment),
    ...memoryTools(environment),
    ...webTools(environment),
    ask_user: askUserTool(environment, source),
    delegate_task: delegateTool(delegate),
  }
  return AGENT_TOOL_NAMES.map(name => ({ name, ...tools[name] }))
}
