import { writeFile } from 'node:fs/promises'
import path from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { Page } from 'puppeteer-core'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import { startAgentWithModel, tellAgent } from '../test/support/agent-user'
import type { DictatingUser } from '../test/support/dictating-user'
import type { startModelServer } from '../test/support/model-server'
import { type Measurement, median } from './measurement'

const TURNS = 40
const TOOLS = 10
const ROUNDS = 7
const LONGEST_STOP = 200
/** The main process has to answer within one frame of the screen (16 ms), which no user notices. */
const LONGEST_QUESTION = 16
const MOST_TIMES = 1.5

const LONG = `in a conversation of ${TURNS} turns with ${TOOLS} tools each`
const ANSWER = 'The report says:\n\n- **Three** is when we meet.\n- Somebody brings the figures.\n\n'.repeat(
  10,
)

/**
 * Measures how fast the agent is in a conversation that was used for weeks: it should feel like a new one.
 */
export async function measureAgent(): Promise<Measurement[]> {
  const { user, model } = await startAgentWithModel()
  try {
    return await measureConversation(user, model)
  } finally {
    await user.leave()
    model.close()
  }
}

async function measureConversation(
  user: DictatingUser,
  model: Awaited<ReturnType<typeof startModelServer>>,
): Promise<Measurement[]> {
  const file = path.join(user.desktop.folder, 'report.txt')
  await writeFile(file, 'We meet at three, and somebody brings the figures.\n'.repeat(100))
  const look = { name: 'read', arguments: { path: file } }
  model.reply = () => ({ text: ANSWER })
  const window = await tellAgent(user, 'hello')
  await window.locator('.agent-answer').wait()
  const conversationId = await window.evaluate(
    async () => (await nuv.agentWindowGetSnapshot()).conversationId!,
  )
  const send = () =>
    user.page.evaluate(id => nuv.agentSendMessage({ conversationId: id, text: 'Go on' }), conversationId)

  const openingNew = await medianOf(() => timeOpening(window))
  model.reply = ({ messages }) =>
    messages.at(-1)!.role === 'tool' ? { text: ANSWER } : { toolCalls: Array(TOOLS).fill(look) }
  for (let turn = 0; turn < TURNS; turn++) await send()
  const openingLong = await medianOf(() => timeOpening(window))

  model.reply = async () => {
    await pause(300)
    return { text: 'I look once more.', toolCalls: [look] }
  }
  const questions: number[] = []
  const stop = await medianOf(async () => {
    const turn = send()
    questions.push(await timeQuestions(user.page))
    const start = performance.now()
    await user.page.evaluate(id => nuv.agentStop(id), conversationId)
    const time = performance.now() - start
    await turn
    return time
  })
  return [
    measurement(`a stop ${LONG}`, stop, 'ms', LONGEST_STOP),
    measurement('a small question to the main process meanwhile', median(questions), 'ms', LONGEST_QUESTION),
    measurement(
      `the agent’s window opens ${LONG}`,
      openingLong / openingNew,
      'times as long as with one turn',
      MOST_TIMES,
    ),
  ]
}

function measurement(name: string, value: number, unit: string, most: number): Measurement {
  return { name, value, unit, aim: `at most ${most}`, met: value <= most }
}

async function medianOf(time: () => Promise<number>): Promise<number> {
  const times: number[] = []
  while (times.length < ROUNDS) times.push(await time())
  return median(times)
}

/** The 95th percentile of the time that the main process takes to answer a small request. */
const timeQuestions = (page: Page) =>
  page.evaluate(async () => {
    const times: number[] = []
    while (times.length < 200) {
      const start = performance.now()
      await nuv.agentWindowGetSnapshot()
      times.push(performance.now() - start)
      await new Promise(resolve => setTimeout(resolve, 10))
    }
    return times.sort((a, b) => a - b)[190]!
  })

/** Reloads the agent's window and returns the time until it shows the answers of the conversation. */
async function timeOpening(page: Page): Promise<number> {
  await page.evaluate(() => {
    for (const answer of document.querySelectorAll('.agent-answer')) answer.classList.remove('agent-answer')
    location.reload()
  })
  return waitUntil('the conversation is there', () =>
    page.evaluate(() => document.querySelector('.agent-answer') && performance.now()),
  )
}
