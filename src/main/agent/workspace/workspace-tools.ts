import { WORKSPACE_TOOL_NAMES, type WorkspaceToolName } from '#shared/agent/tool-names'
import type { AgentTool, AgentToolDefinition } from '../tools/tool'
import { fileTools } from './file-tools'
import { searchTools } from './search-tools'
import { shellTool } from './shell-tool'

/** Creates the agent's tools for the user's files and programs. Relative paths start in `folder`. */
export function createWorkspaceTools(folder: string): AgentTool[] {
  const { read, ls, edit, write } = fileTools(folder)
  const { find, grep } = searchTools(folder)
  const tools: Record<WorkspaceToolName, AgentToolDefinition> = {
    read,
    ls,
    find,
    grep,
    edit,
    write,
    bash: shellTool(folder),
  }
  return WORKSPACE_TOOL_NAMES.map(name => ({ name, ...tools[name] }))
}
