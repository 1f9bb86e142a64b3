import { once } from 'node:events'
import { createServer, type IncomingHttpHeaders, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { readBody } from '../../http/read-body'

export type ModelRequest = {
  headers: IncomingHttpHeaders
  messages: { role: string; content: string }[]
  max_tokens?: number
  tools?: object[]
  reasoning_effort?: string
}

export type ModelReply = {
  thoughts?: string
  text?: string
  toolCalls?: object[]
  /** Null when the connection ends before the answer does. */
  ending?: 'stop' | 'length' | 'tool_calls' | null
  /** Of the question: fewer than it has where the server has left out a part. */
  readTokens?: number
  /** Says nothing more after its text. */
  hangs?: boolean
  /** A refusal, with the text in its body. */
  status?: number
}

/** Answers as the servers do that people run on their own machines, with the words that a test gives it. */
export async function startModelServer(models = ['some-embedding', 'chatterbox']) {
  const requests: ModelRequest[] = []
  const state = {
    url: '',
    /** All that it was asked, but for those requests that only wake it. */
    requests,
    hungUp: 0,
    /** Who wants to wake it waits for this. */
    loaded: Promise.resolve(),
    reply: (_: ModelRequest): ModelReply => ({ text: 'Hello.' }),
    close: () => new Promise(resolve => server.close(resolve).closeAllConnections()),
  }
  const server = createServer(async (request, response) => {
    if (request.url === '/v1/models') {
      response.end(JSON.stringify({ object: 'list', data: models.map(id => ({ id, object: 'model' })) }))
      return
    }
    const asked = { ...((await readBody(request)) as ModelRequest), headers: request.headers }
    if (asked.max_tokens === 1) {
      await state.loaded
      response.end('{}')
      return
    }
    requests.push(asked)
    response.on('close', () => {
      if (!response.writableFinished) state.hungUp++
    })
    write(response, state.reply(asked))
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  state.url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`
  return state
}

function write(response: ServerResponse, reply: ModelReply): void {
  const { thoughts = '', text = '', toolCalls, ending = 'stop', readTokens, hangs, status } = reply
  if (status) {
    response.writeHead(status, { 'content-type': 'application/json' })
    response.end(JSON.stringify({ error: { message: text, type: 'invalid_request_error' } }))
    return
  }
  response.writeHead(200, { 'content-type': 'text/event-stream' })
  const say = (delta: object, finish_reason: string | null = null) => {
    const choices = [{ index: 0, delta, finish_reason }]
    response.write(`data: ${JSON.stringify({ id: 'answer', object: 'chat.completion.chunk', choices })}\n\n`)
  }
  say({ role: 'assistant', content: '' })
  if (thoughts) say({ reasoning_content: thoughts })
  for (const content of text.match(/.{1,5}/gsu) ?? []) say({ content })
  if (toolCalls) say({ tool_calls: toolCalls })
  if (hangs) return
  if (ending) {
    say({}, ending)
    const usage = { prompt_tokens: readTokens, completion_tokens: 1 }
    if (readTokens) response.write(`data: ${JSON.stringify({ choices: [], usage })}\n\n`)
    response.write('data: [DONE]\n\n')
  }
  response.end()
}
