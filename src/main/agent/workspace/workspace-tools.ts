import type { AgentTool } from '../tools/tool'
import { createFileTools } from './file-tools'
import { createSearchTools } from './search-tools'
import { createShellTool } from './shell-tool'

/** What the agent can do with the user's files and programs. Relative paths begin in `folder`. */
export function createWorkspaceTools(folder: string): AgentTool[] {
  const { read, ls, edit, write } = createFileTools(folder)
  const { find, grep } = createSearchTools(folder)
  return [read, ls, find, grep, edit, write, createShellTool(folder)]
}
