import { afterAll, beforeAll, expect, test } from 'vitest'
import { startTestBackend, TestUser } from '../testing/test-user'

let backend: Awaited<ReturnType<typeof startTestBackend>>
let user: TestUser
beforeAll(async () => {
  backend = await startTestBackend()
  user = await TestUser.register(backend, 'ann@example.com')
})
afterAll(() => backend.close())

test('conversations keep numbered messages and take their title from the first of them', async () => {
  const { id, title } = (await user.call('POST', '/v1/agent/conversations', {})).body
  expect(title).toBe('')
  const messages = [
    { role: 'user', content: 'What is on today?\nAnd tomorrow?' },
    { role: 'assistant', content: 'Nothing.' },
  ]
  const path = `/v1/agent/conversations/${id}`
  expect((await user.call('POST', `${path}/turns`, { messages })).body).toMatchObject({
    appended: 2,
    last_seq: 2,
    title: 'What is on today?',
  })
  expect((await user.call('POST', `${path}/turns`, { messages })).body).toEqual({ appended: 2, last_seq: 4 })
  expect((await user.call('GET', path)).body.messages.at(-1)).toEqual({ seq: 4, ...messages[1] })
  expect((await user.call('GET', '/v1/agent/conversations')).body.conversations).toMatchObject([
    { id, message_count: 4 },
  ])

  const feedback = { message_id: 'answer', rating: 'up' }
  expect((await user.call('POST', `${path}/feedback`, feedback)).body).toEqual({ rating: 'up' })
  expect((await user.call('GET', path)).body.feedback).toEqual({ answer: 'up' })

  const stranger = await TestUser.register(backend, 'bob@example.com')
  expect((await stranger.call('GET', path)).status).toBe(404)
  expect((await user.call('DELETE', path)).status).toBe(200)
  expect((await user.call('GET', path)).status).toBe(404)
})

test('the model streams the answers that a test gives it, then says that it is none', async () => {
  await backend.set({
    agentReplies: [
      { to: 'weather', text: 'Rain.' },
      { reasoning: 'Hm.', text: 'Let me look.', toolCalls: [{ name: 'read_memory', arguments: {} }] },
    ],
  })
  const chat = async (content = 'Who am I?') => {
    const messages = [{ role: 'user', content }]
    const events: string[] = (await user.call('POST', '/v1/agent/chat/completions', { messages })).body
      .trim()
      .split('\n\n')
    expect(events.pop()).toBe('data: [DONE]')
    return events.map(event => JSON.parse(event.replace(/^data: /, '')).choices[0])
  }
  const choices = await chat()
  expect(choices[0].delta).toEqual({ reasoning_content: 'Hm.' })
  expect(choices.find(({ delta }) => delta.tool_calls).delta.tool_calls[0].function.name).toBe('read_memory')
  expect(choices.at(-1).finish_reason).toBe('tool_calls')
  expect((await chat('The weather?'))[0].delta).toEqual({ content: 'Rain.' })
  expect((await chat()).at(-1).finish_reason).toBe('stop')
})
