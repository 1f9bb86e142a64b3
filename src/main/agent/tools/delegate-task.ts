/*
 * Checks and trims a task from the model, then hands it to the given delegate function, whose
 * result becomes that of the tool.
 */
import { z } from 'zod'
import { type AgentToolDefinition, type Delegate, defineTool } from './tool'

export function delegateTool(delegate: Delegate): AgentToolDefinition {
  return defineTool({
    description:
      'Hand a self-contained task to an independent nested agent session, which inherits your current permissions and tools; allowedTools may restrict them further.',
    parameters: z.strictObject({
      task: z.string(),
      context: z.string().optional(),
      allowedTools: z.array(z.string()).optional(),
    }),
    executionMode: 'parallel',
    async execute({ task, context, allowedTools }, { signal }) {
      if (!task.trim()) throw new Error('delegate_task requires a task')
      // A blank context counts as none, while allowedTools passes unchanged, so an empty list
      // stays distinct from a missing one.
      return delegate({ task: task.trim(), context: context?.trim() || undefined, allowedTools }, signal)
    },
  })
}
