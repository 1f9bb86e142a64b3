/*
 * Puts a question from the model to the user and holds the tool call until there is an outcome.
 * The cleaned arguments go to the environment's askUser with the source and abort signal, and the
 * outcome becomes a plain result for the model.
 */
import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import type { AgentSource } from '../turn/turn'
import type { AgentToolEnvironment } from './environment'
import { type AgentToolDefinition, defineTool } from './tool'

export function askUserTool(environment: AgentToolEnvironment, source: AgentSource): AgentToolDefinition {
  return defineTool({
    description:
      'Ask the user a clarification or decision in the Nuvra UI and wait. This is not a permission approval.',
    parameters: z.strictObject({
      question: z.string(),
      description: z.string().optional(),
      options: z
        .array(z.strictObject({ label: z.string(), value: z.string(), description: z.string().optional() }))
        .max(9)
        .optional(),
      allowCustomInput: z.boolean().optional(),
    }),
    executionMode: 'sequential',
    async execute({ question, description, options = [], allowCustomInput = true }, { signal }) {
      if (!question.trim()) throw new Error('ask_user requires a question')
      // Numbers count from 1, and a blank label falls back to the value: a second option with
      // label " " and value "yes" gets index 2 and label "yes".
      const choices = options.map((option, index) => ({
        id: randomUUID(),
        index: index + 1,
        label: option.label.trim() || option.value,
        value: option.value,
        description: option.description?.trim() || undefined,
      }))
      const outcome = await environment.askUser({
        question: question.trim(),
        description: description?.trim() || undefined,
        options: choices.length > 0 ? choices : undefined,
        allowCustomInput,
        source,
        signal,
      })
      // Dismissal and abort both come back as a result instead of an error, told apart only by the
      // reason.
      return outcome.kind === 'answered'
        ? { answer: outcome.answer }
        : { cancelled: true, reason: outcome.reason }
    },
  })
}
