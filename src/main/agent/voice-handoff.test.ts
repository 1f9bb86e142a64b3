import { beforeEach, expect, test, vi } from 'vitest'
import type { AgentSendMessageRequest } from '#shared/agent/requests'
import { DEFAULT_SETTINGS } from '#shared/settings/schema'
import { type Host, initHost } from '../base/host'
import { mainState } from '../base/state'
import { installFakeDesktop } from '../base/testing/fake-desktop'
import type { AgentChatService } from './conversations/chat-service'
import { VoiceHandoff } from './voice-handoff'
import { AgentWindowHost } from './window/agent-window'

let happened: string[]
let failing: string | null
let isSignedIn: boolean
let isAsked: boolean
let window: AgentWindowHost
let handoff: VoiceHandoff

beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue()
  installFakeDesktop()
  initHost({ broadcastSessionSnapshot() {} } as Partial<Host> as Host)
  happened = []
  failing = null
  isSignedIn = true
  isAsked = false
  window = new AgentWindowHost()
  const note = async (what: string) => {
    if (what === failing) throw new Error(`${what} failed`)
    happened.push(what)
  }
  const chat = {
    questions: {
      async answerInWords(id: string, text: string) {
        if (isAsked) await note(`${text} answers ${id}`)
        return isAsked
      },
    },
    stop: (id: string) => note(`stop ${id}`),
    async createConversation() {
      await note('create')
      return { conversationId: 'new' }
    },
    startTurn: ({ conversationId, text }: AgentSendMessageRequest) => note(`${text} to ${conversationId}`),
  }
  handoff = new VoiceHandoff({
    getChat: async () => chat as unknown as AgentChatService,
    window,
    isSignedIn: async () => isSignedIn,
    readSettings: async () => DEFAULT_SETTINGS,
  })
})

const say = (text: string) =>
  handoff.take({
    text,
    isCurrent: () => true,
    keepInHistory: async () => void happened.push('kept in the history'),
  })

test('the first dictation starts a conversation, and the next one continues it', async () => {
  await Promise.all([say('Hi'), say('You')])
  expect(happened).toEqual(['create', 'Hi to new', 'stop new', 'You to new'])
  expect([window.conversationId, mainState.hudNotice]).toEqual(['new', null])
})

test('a dictation answers the question that the agent has asked, and the turn goes on', async () => {
  await say('Arrange a meeting')
  isAsked = true
  await say('Friday')
  expect(happened).toEqual(['create', 'Arrange a meeting to new', 'Friday answers new'])
})

test.each([
  ['nobody said a word', '。 …', () => {}, [], '未识别到有效内容，已取消发送'],
  ['nobody is signed in', 'Hi', () => (isSignedIn = false), ['kept in the history'], '登录后才能使用 Agent'],
  [
    'there is no conversation to be had',
    'Hi',
    () => (failing = 'create'),
    ['kept in the history'],
    'Agent 暂不可用，原文已保存到历史',
  ],
  [
    'the message can’t be stored',
    'Hi',
    () => (failing = 'Hi to new'),
    ['create', 'kept in the history'],
    'Agent 暂不可用，原文已保存到历史',
  ],
])('when %s, the HUD says so and no text is lost', async (_, text, prepare, outcome, message) => {
  installFakeDesktop().app.languages = ['zh-CN']
  prepare()
  await say(text)
  expect(happened).toEqual(outcome)
  expect(mainState.hudNotice?.message).toBe(message)
})
