import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { EventSourceParserStream } from 'eventsource-parser/stream'
import { z } from 'zod'
import type { Accounts } from '../accounts/accounts'
import { parse } from '../http/read-body'
import { Refusal } from '../http/refusal'
import type { Routes } from '../http/routes'
import { CALLS_NO_TOOLS } from '../model/chat-model'
import type { LanguageModels } from '../model/language-models'
import { deltasOf } from '../polish/polisher'
import type { AgentReply, BackendSettings } from '../settings'
import { agentInstructions, promptVariablesSchema } from './agent-instructions'
import { AnswerFrames } from './answer-frames'

const chatSchema = z.looseObject({
  messages: z.array(z.looseObject({ role: z.string(), content: z.string().nullish() })).min(1),
})

type ChatRequest = z.infer<typeof chatSchema>

const MODEL = 'chat-agent'
/**
 * The agent's answer when there is no language model: in Chinese if the question is, otherwise in English.
 */
const noModel = (asked: string): AgentReply => ({
  text: /\p{Script=Han}/u.test(asked)
    ? '这台电脑上还没有语言模型。安装 [Ollama](https://ollama.com)，再运行 `ollama pull qwen3`，Nuvra 会自动找到它。'
    : 'There is no language model on this computer yet. Install [Ollama](https://ollama.com) and run `ollama pull qwen3`: Nuvra finds it by itself.',
})

/**
 * Routes of the agent. The user's own language model answers, if there is one. The local back end has no
 * tools of its own and no connections to other services.
 */
export function chatRoutes(accounts: Accounts, settings: BackendSettings, models: LanguageModels): Routes {
  return {
    'POST /v1/agent/chat/completions': accounts.authorised(async (call, { account }) => {
      const request = parse(chatSchema, call.body)
      const asked = request.messages.at(-1)?.content ?? ''
      const scripted = settings.agentReplies.find(({ to = '' }) => asked.includes(to))
      settings.agentReplies = settings.agentReplies.filter(other => other !== scripted)
      const model = scripted ? null : await models.find()
      if (!model) return { events: chatEvents(scripted ?? noModel(asked), call.signal) }
      const memory = account.memory.is_enabled ? account.memory.memory : ''
      const ask = (given: ChatRequest) => model.relay(withInstructions(given, memory), call.signal)
      const answer = await ask(request).catch(error => {
        if (error.code !== CALLS_NO_TOOLS) throw error
        const { tools, tool_choice, ...talk } = request
        return ask(talk)
      })
      return { events: eventsOf(answer) }
    }),
    'GET /v1/agent/integrations': accounts.authorised(() => ({
      json: {
        integrations: [
          { id: 'notion', label: 'Notion' },
          { id: 'gmail', label: 'Gmail' },
          { id: 'google_calendar', label: 'Google Calendar' },
        ].map(service => ({ ...service, configured: false, connected: false, status: 'not_configured' })),
      },
    })),
    'POST /v1/agent/tools/:tool': accounts.authorised(() => {
      throw new Refusal(503, 'tool_unavailable', 'The local service reaches no other services.')
    }),
  }
}

/**
 * Adds the instructions for the model. They are written from fields of the request that no model server
 * knows, so these fields are removed.
 */
function withInstructions(request: ChatRequest, memory: string) {
  const { persona, client_context, prompt_profile, messages, ...rest } = request
  const variables = parse(promptVariablesSchema, { client_context, prompt_profile })
  const content = agentInstructions(variables, { memory, hasTools: 'tools' in request })
  return { ...rest, messages: [{ role: 'system', content }, ...messages], stream: true }
}

async function* eventsOf({ body }: Response): AsyncGenerator<string | object> {
  const frames = new AnswerFrames()
  const events = body!.pipeThrough(new TextDecoderStream()).pipeThrough(new EventSourceParserStream())
  for await (const { data } of events) yield frames.take(data)
}

async function* chatEvents(
  { reasoning = '', text = '', toolCalls = [], hangs }: AgentReply,
  caller: AbortSignal,
) {
  const frame = (delta: object, finish_reason: string | null = null) => ({
    model: MODEL,
    choices: [{ index: 0, delta, finish_reason }],
  })
  for (const reasoning_content of deltasOf(reasoning)) yield frame({ reasoning_content })
  for (const content of deltasOf(text)) yield frame({ content })
  if (hangs && !caller.aborted) await once(caller, 'abort')
  for (const [index, { name, arguments: given }] of toolCalls.entries()) {
    yield frame({
      tool_calls: [{ index, id: randomUUID(), type: 'function', function: { name, arguments: '' } }],
    })
    yield frame({ tool_calls: [{ index, function: { arguments: JSON.stringify(given) } }] })
  }
  yield frame({}, toolCalls.length > 0 ? 'tool_calls' : 'stop')
  yield '[DONE]'
}
