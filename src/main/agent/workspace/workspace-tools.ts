import type { AgentTool } from '../tools/tool'
import { fileTools } from './file-tools'
import { searchTools } from './search-tools'
import { shellTool } from './shell-tool'

/** What the agent can do with the user's files and programs. Relative paths begin in `folder`. */
export function createWorkspaceTools(folder: string): AgentTool[] {
  const { read, ls, edit, write } = fileTools(folder)
  const { find, grep } = searchTools(folder)
  const tools = { read, ls, find, grep, edit, write, bash: shellTool(folder) }
  return Object.entries(tools).map(([name, tool]) => ({ name, ...tool }))
}
