/*
 * Translates a prompt in the AI SDK's form into the body of a streamed chat completions request.
 * Each message maps to a list, because a system message gives none and a tool message gives one
 * for each result it holds, and the lists are joined in prompt order. Nothing here keeps state or
 * checks that calls and results match.
 */
import type { LanguageModelV3CallOptions, LanguageModelV3Message } from '@ai-sdk/provider'
import type { PromptVariables } from './prompt-variables'

type Conversation = Pick<LanguageModelV3CallOptions, 'prompt' | 'tools'>
type ToolMessage = Extract<LanguageModelV3Message, { role: 'tool' }>
type ToolResult = Extract<ToolMessage['content'][number], { type: 'tool-result' }>

/** Builds the chat request for the back end, which writes the system prompt itself from `variables`. */
export function buildChatCompletionsRequest({ prompt, tools }: Conversation, variables: PromptVariables) {
  // Tools of other types are dropped; if no function is left, both `tools` and `tool_choice` are
  // omitted.
  const functions = (tools ?? []).filter(tool => tool.type === 'function')
  return {
    ...variables,
    model: 'chat-agent',
    messages: prompt.flatMap(toChatCompletionMessages),
    stream: true,
    stream_options: { include_usage: true },
    ...(functions.length > 0 && {
      tools: functions.map(({ name, description, inputSchema }) => ({
        type: 'function',
        function: { name, description, parameters: inputSchema },
      })),
      tool_choice: 'auto',
    }),
  }
}

function toChatCompletionMessages(message: LanguageModelV3Message): object[] {
  switch (message.role) {
    case 'system':
      return []
    case 'user':
      // Parts of other types, such as files, are left out; the texts 'one' and 'two' become two
      // lines.
      return [{ role: 'user', content: textsOf(message.content, 'text').join('\n') }]
    case 'assistant':
      return [toAssistantMessage(message.content)]
    case 'tool':
      return message.content
        .filter(part => part.type === 'tool-result')
        .map(result => ({
          role: 'tool',
          tool_call_id: result.toolCallId,
          name: result.toolName,
          content: resultText(result.output),
        }))
  }
}

function toAssistantMessage(content: Extract<LanguageModelV3Message, { role: 'assistant' }>['content']) {
  const reasoning = textsOf(content, 'reasoning').join('')
  // A message with nothing but calls gets null as its content, while empty reasoning or an empty
  // list of calls leaves its field out.
  const calls = content.filter(part => part.type === 'tool-call')
  return {
    role: 'assistant',
    content: textsOf(content, 'text').join('') || null,
    ...(reasoning && { reasoning_content: reasoning }),
    ...(calls.length > 0 && {
      tool_calls: calls.map(({ toolCallId, toolName, input }) => ({
        id: toolCallId,
        type: 'function',
        function: { name: toolName, arguments: JSON.stringify(input) },
      })),
    }),
  }
}

function textsOf(parts: readonly { type: string; text?: string }[], type: 'text' | 'reasoning'): string[] {
  return parts.flatMap(part => (part.type === type && part.text !== undefined ? [part.text] : []))
}

/**
 * Reduces a result to plain text. The tool message has no field that marks a failed or denied
 * call, so the model can tell only from the words.
 */
function resultText(output: ToolResult['output']): string {
  switch (output.type) {
    case 'text':
    case 'error-text':
      return output.value
    case 'json':
    case 'error-json':
      return JSON.stringify(output.value)
    case 'content':
      return textsOf(output.value, 'text').join('\n')
    case 'execution-denied':
      return output.reason ?? ''
  }
}
