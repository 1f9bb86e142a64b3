import { once } from 'node:events'
import { createServer, type IncomingHttpHeaders, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'
import { setTimeout as pause } from 'node:timers/promises'

export type ModelRequest = {
  headers: IncomingHttpHeaders
  /** `tool_call_id` is set in the result of a tool, and names the call that it answers. */
  messages: { role: string; content: string; tool_call_id?: string }[]
  stream?: boolean
  max_tokens?: number
  tools?: object[]
  reasoning_effort?: string
}

export type ModelReply = {
  thoughts?: string
  text?: string
  /** Arguments that are a string are sent unchanged, even when they are incomplete JSON. */
  toolCalls?: { name: string; arguments: object | string }[]
  /** The reason that the server reports for the answer's end. With `null`, a streamed answer breaks off. */
  ending?: 'stop' | 'length' | 'tool_calls' | null
  /**
   * Number of tokens that the server reports to have read. A lower number than the question has means that
   * the server has left out a part.
   */
  readTokens?: number
  /** The server sends nothing more after the text, and never ends the answer. */
  hangs?: boolean
  /** Pause before each piece of the text. */
  pauseMs?: number
  /** HTTP status of an error, which has the text in its body. */
  status?: number
  headers?: Record<string, string>
  /** Body to send instead of a generated answer. */
  body?: string
}

/**
 * Simulates a model server, like those that people run on their own machines or pay for, with answers that
 * the test chooses. With `key` it refuses any other key, and repeats that in its error, as some services do.
 */
export async function startModelServer({ models = ['some-embedding', 'chatterbox'], key = '' } = {}) {
  const requests: ModelRequest[] = []
  const state = {
    url: '',
    /** All requests for an answer so far, except refused ones and those that only load the model. */
    requests,
    abortedRequests: 0,
    /** Requests that only load the model are answered once this has resolved. */
    modelLoaded: Promise.resolve(),
    reply: (_: ModelRequest): ModelReply | Promise<ModelReply> => ({ text: 'Hello.' }),
    close: () => new Promise(resolve => server.close(resolve).closeAllConnections()),
  }
  const server = createServer(async (request, response) => {
    const { headers } = request
    if (key && headers.authorization !== `Bearer ${key}`) {
      await write(response, { status: 401, text: `Incorrect API key: ${headers.authorization}` })
      return
    }
    if (request.url === '/v1/models') {
      response.end(JSON.stringify({ object: 'list', data: models.map(id => ({ id, object: 'model' })) }))
      return
    }
    const asked = { ...((await json(request)) as ModelRequest), headers }
    if (asked.max_tokens === 1) {
      await state.modelLoaded
      response.end('{}')
      return
    }
    requests.push(asked)
    response.on('close', () => {
      if (!response.writableFinished) state.abortedRequests++
    })
    const reply = await state.reply(asked)
    await (asked.stream === false ? writeWhole(response, reply) : write(response, reply))
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  state.url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`
  return state
}

async function write(response: ServerResponse, reply: ModelReply): Promise<void> {
  const { thoughts = '', text = '', toolCalls, readTokens, hangs, pauseMs, status, headers, body } = reply
  const { ending = toolCalls ? 'tool_calls' : 'stop' } = reply
  if (status || body !== undefined) {
    const refusal = JSON.stringify({ error: { message: text, type: 'invalid_request_error' } })
    response.writeHead(status ?? 200, { 'content-type': 'application/json', ...headers }).end(body ?? refusal)
    return
  }
  response.writeHead(200, { 'content-type': 'text/event-stream', ...headers })
  const say = (delta: object, finish_reason: string | null = null) => {
    const choices = [{ index: 0, delta, finish_reason }]
    response.write(`data: ${JSON.stringify({ id: 'answer', object: 'chat.completion.chunk', choices })}\n\n`)
  }
  say({ role: 'assistant', content: '' })
  if (thoughts) say({ reasoning_content: thoughts })
  for (const content of text.match(/.{1,5}/gsu) ?? []) {
    if (pauseMs) await pause(pauseMs)
    say({ content })
  }
  if (toolCalls) say({ tool_calls: toolCalls.map(toCall) })
  if (hangs) return
  if (ending) {
    say({}, ending)
    const usage = { prompt_tokens: readTokens, completion_tokens: 1 }
    if (readTokens) response.write(`data: ${JSON.stringify({ choices: [], usage })}\n\n`)
    response.write('data: [DONE]\n\n')
  }
  response.end()
}

/** Sends the whole answer at once, for requests without streaming. */
async function writeWhole(response: ServerResponse, reply: ModelReply): Promise<void> {
  if (reply.hangs) return
  if (reply.status || reply.body !== undefined) return write(response, reply)
  const message = { role: 'assistant', content: reply.text ?? '', tool_calls: reply.toolCalls?.map(toCall) }
  response.end(JSON.stringify({ choices: [{ index: 0, message, finish_reason: reply.ending ?? 'stop' }] }))
}

let calls = 0

const toCall = ({ name, arguments: given }: { name: string; arguments: object | string }, index: number) => ({
  index,
  id: `call-${++calls}`,
  type: 'function',
  function: { name, arguments: typeof given === 'string' ? given : JSON.stringify(given) },
})
