import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { z } from 'zod'
import type { Accounts } from '../accounts/accounts'
import { parse } from '../http/read-body'
import { Refusal } from '../http/refusal'
import type { Routes } from '../http/routes'
import { deltasOf } from '../polish/polisher'
import type { AgentReply, BackendSettings } from '../settings'

const chatSchema = z.object({
  messages: z.array(z.object({ role: z.string(), content: z.string().nullish() })).min(1),
})

const MODEL = 'chat-agent'
const noModel: AgentReply = {
  text: '本地服务没有语言模型。请在“设置 → Nuvra Agent”中使用自己的 API 密钥。\n\nThe local service has no language model. Use your own API key in Settings → Nuvra Agent.',
}

/** The agent's model and the tools that it reaches through the service. This machine has neither. */
export function chatRoutes(accounts: Accounts, settings: BackendSettings): Routes {
  return {
    'POST /v1/agent/chat/completions': accounts.authorised(call => {
      const asked = parse(chatSchema, call.body).messages.at(-1)?.content ?? ''
      const reply = settings.agentReplies.find(({ to = '' }) => asked.includes(to)) ?? noModel
      settings.agentReplies = settings.agentReplies.filter(other => other !== reply)
      return { events: chatEvents(reply, call.signal) }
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
