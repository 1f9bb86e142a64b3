import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import type { Accounts } from '../accounts/accounts'
import { parse } from '../http/read-body'
import { Refusal } from '../http/refusal'
import type { Routes } from '../http/routes'
import { deltasOf } from '../polish/polisher'
import type { AgentReply, BackendSettings } from '../settings'

const chatSchema = z.object({ messages: z.array(z.object({ role: z.string() })).min(1) })

const MODEL = 'chat-agent'
const noModel: AgentReply = {
  text: '本地服务没有语言模型。请在“设置 → Nuvra Agent”中使用自己的 API 密钥。\n\nThe local service has no language model. Use your own API key in Settings → Nuvra Agent.',
}

/** The agent's model and the tools that it reaches through the service. This machine has neither. */
export function chatRoutes(accounts: Accounts, settings: BackendSettings): Routes {
  return {
    'POST /v1/agent/chat/completions': accounts.authorised(call => {
      parse(chatSchema, call.body)
      const [reply = noModel, ...later] = settings.agentReplies
      settings.agentReplies = later
      return { events: chatEvents(reply) }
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

async function* chatEvents({ reasoning = '', text = '', toolCalls = [] }: AgentReply) {
  const frame = (delta: object, finish_reason: string | null = null) => ({
    model: MODEL,
    choices: [{ index: 0, delta, finish_reason }],
  })
  for (const reasoning_content of deltasOf(reasoning)) yield frame({ reasoning_content })
  for (const content of deltasOf(text)) yield frame({ content })
  for (const [index, { name, arguments: given }] of toolCalls.entries()) {
    yield frame({
      tool_calls: [{ index, id: randomUUID(), type: 'function', function: { name, arguments: '' } }],
    })
    yield frame({ tool_calls: [{ index, function: { arguments: JSON.stringify(given) } }] })
  }
  yield frame({}, toolCalls.length > 0 ? 'tool_calls' : 'stop')
  yield '[DONE]'
}
