/*
 * Asks a chat completions endpoint for one answer and offers the model a single tool to call.
 * Failed requests, HTTP errors, errors inside a successful response and unreadable answers each
 * become a probe failure, and the API key goes along as a secret so that it can be kept out of the
 * detail. A model that answers without using the tool still passes, with toolCalls set to false.
 */
import { z } from 'zod'
import type { AgentModelProbeResult } from '#shared/agent/model'
import {
  classifyNetworkFailure,
  classifyProviderHttpError,
  errorMessageWithCause,
  extractProviderErrorMessage,
  probeFailure,
} from '../model/provider-errors'

const TIMEOUT_MS = 30_000

const PING_TOOL_DEFINITION = {
  type: 'function',
  function: {
    name: 'nuv_ping',
    description: 'Connectivity check. Call this tool exactly once.',
    parameters: {
      type: 'object',
      properties: { ok: { type: 'boolean' } },
      required: ['ok'],
      additionalProperties: false,
    },
  },
}

/**
 * Missing or malformed choices become an empty list instead of failing the parse, so that an error
 * next to them can still be read.
 */
const answerSchema = z.object({
  error: z.unknown().optional(),
  choices: z.array(z.object({ message: z.record(z.string(), z.unknown()) })).catch([]),
})

interface ModelProbe {
  /** Base URL of the API, as returned by `normalizeBaseUrl`. */
  baseUrl: string
  apiKey: string
  model: string
  fetchImpl: typeof fetch
  timeoutMs?: number
  now?: () => number
}

/** Tests a model by asking it to call a tool, since the agent needs a model that can do that. */
export async function probeByokModel({
  baseUrl,
  apiKey,
  model,
  fetchImpl,
  timeoutMs = TIMEOUT_MS,
  now = Date.now,
}: ModelProbe): Promise<AgentModelProbeResult> {
  const startedAt = now()
  const secrets = [apiKey]
  let response: Response
  try {
    response = await fetchImpl(`${baseUrl}/chat/completions`, {
      method: 'POST',
      headers: {
        Authorization: `Bearer ${apiKey}`,
        Accept: 'application/json',
        'Content-Type': 'application/json',
      },
      body: JSON.stringify({
        model,
        stream: false,
        messages: [
          {
            role: 'system',
            content: 'You are a connectivity probe. Always answer by calling the nuv_ping tool.',
          },
          { role: 'user', content: 'Call nuv_ping with ok=true.' },
        ],
        tools: [PING_TOOL_DEFINITION],
        tool_choice: 'auto',
      }),
      signal: AbortSignal.timeout(timeoutMs),
    })
  } catch (error) {
    return probeFailure(classifyNetworkFailure(error), { detail: errorMessageWithCause(error), secrets })
  }

  const { status } = response
  // A body that can't be read counts as empty, so an HTTP error is still reported with its status.
  const body = await response.text().catch(() => '')
  // The status for classification may differ from the reported one: an error in a 200 response is
  // classified as 400 but reported with status 200.
  const refusal = (errorStatus: number) =>
    probeFailure(classifyProviderHttpError(errorStatus, body), {
      status,
      detail: extractProviderErrorMessage(body),
      secrets,
    })
  if (!response.ok) return refusal(status)
  // Text that isn't JSON becomes null, which fails the schema and leaves the answer undefined, so
  // it ends as invalid_response below.
  const answer = answerSchema.safeParse(parseJson(body)).data
  // Also look for an error in a successful response, since some services send errors with a success status.
  if (answer?.error) return refusal(400)
  const message = answer?.choices[0]?.message
  if (!message) return probeFailure('invalid_response', { status, detail: body, secrets })
  const { tool_calls: calls, function_call: call } = message
  // An empty list of tool calls counts as no call.
  const toolCalls = (Array.isArray(calls) && calls.length > 0) || Boolean(call)
  // The system clock can be set back during the request, so the latency is kept from going below
  // 0.
  return { ok: true, latencyMs: Math.max(0, now() - startedAt), toolCalls }
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}
