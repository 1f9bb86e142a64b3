import { setTimeout as delay } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import type { Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Rectangle } from '../platform/desktop/contract'
import { waitUntil } from '../platform/virtual-desktop/wait-until'
import { agentWindowIsShown, chooseOwnModel, seen, startAgentUser, tellAgent } from './support/agent-user'
import type { DictatingUser } from './support/dictating-user'
import { startModelServer } from './support/model-server'
import { windowBounds } from './support/window-bounds'

let user: DictatingUser
beforeAll(async () => {
  user = await startAgentUser()
})
afterAll(() => user.leave())

const press = (page: Page, name: string) => page.locator(`button[aria-label="${name}"]`).click()

/**
 * Drags the window by one of its points until it has the expected bounds. Negative coordinates count from its
 * right and lower edge. Tries again when a busy machine hasn't followed the pointer, or not all the way.
 */
async function pull(page: Page, [x, y]: [number, number], [byX, byY]: [number, number], bounds: Rectangle) {
  const { desktop } = user
  const pointOnScreen = async () => {
    const window = await windowBounds(page)
    return { x: window.x + x + (x < 0 ? window.width : 0), y: window.y + y + (y < 0 ? window.height : 0) }
  }
  const first = await pointOnScreen()
  const end = { x: first.x + byX, y: first.y + byY }
  await waitUntil('the window has followed', async () => {
    const start = await pointOnScreen()
    await desktop.movePointer(start.x, start.y)
    await desktop.run('xdotool', 'mousedown', '1')
    const follows = async () => {
      // Moves the pointer again each time: the window manager follows it only after taking over the drag.
      await desktop.movePointer(end.x - 5, end.y)
      await desktop.movePointer(end.x, end.y)
      return isDeepStrictEqual(await windowBounds(page), bounds)
    }
    await waitUntil('the window follows the pointer', follows, { timeout: 8_000 }).finally(() =>
      desktop.run('xdotool', 'mouseup', '1'),
    )
    return true
  })
}

test('the agent’s window keeps its position and height when it is closed, and unfolds for a question', async () => {
  const options = ['Monday', 'Friday'].map(value => ({ label: value, value }))
  await user.backend.set({
    agentReplies: [
      { text: 'Hello to you.' },
      { toolCalls: [{ name: 'ask_user', arguments: { question: 'Which day?', options } }] },
      { text: 'See you then.' },
      { text: 'Welcome back.' },
    ],
  })
  const page = await tellAgent(user, 'hello there')
  await seen(page, 'Hello to you.')
  await agentWindowIsShown(user)
  expect(await user.editor.hasFocus()).toBe(true)
  const bounds = await windowBounds(page)
  await press(page, 'Unpin')
  await press(page, 'Collapse')
  await waitUntil('the window is folded', async () => (await windowBounds(page)).height === 40)

  await tellAgent(user, 'when do we meet')
  await seen(page, 'Which day?')
  await waitUntil('the window has the focus', () => page.evaluate(() => document.hasFocus()))
  await expect.poll(() => windowBounds(page)).toEqual(bounds)
  await page.locator('.agent-question :enabled ::-p-text(Friday)').click()
  await seen(page, 'See you then.')

  await press(page, 'Close')
  await waitUntil('the window is closed', () => page.isClosed())
  const next = await tellAgent(user, 'hello again')
  await seen(next, 'Welcome back.')
  await expect.poll(() => windowBounds(next)).toEqual(bounds)
  await next.locator('button[aria-label="Pin"]').wait()
  await press(next, 'Close')
  await waitUntil('the window is closed', () => next.isClosed())
})

test('the title bar moves the agent’s window and folds it by a double click, and the edges resize it', async () => {
  const { backend, desktop } = user
  await backend.set({ agentReplies: [{ text: 'At your service.' }] })
  const page = await tellAgent(user, 'are you there')
  await seen(page, 'At your service.')
  await agentWindowIsShown(user)
  const { x, y, width, height } = await windowBounds(page)
  const moved = { x: x - 300, y: y + 50, width, height }
  await pull(page, [60, 20], [-300, 50], moved)
  const wide = { ...moved, x: moved.x - 40, width: width + 40 }
  await pull(page, [1, 200], [-40, 0], wide)
  const narrow = { ...wide, width: 320, height: height - 60 }
  await pull(page, [-2, -2], [-200, -60], narrow)

  // A window that has just been shown is moved back if it is folded at once: no user is that fast.
  await delay(500)
  await desktop.movePointer(narrow.x + 60, narrow.y + 20)
  await desktop.run('xdotool', 'click', '--repeat', '2', '1')
  const folded = { ...narrow, height: 40 }
  await expect.poll(() => windowBounds(page)).toEqual(folded)
  const last = { ...folded, x: folded.x + 100, y: folded.y + 100 }
  await pull(page, [60, 20], [100, 100], last)
  // The close button takes clicks, although the title bar around it drags the window.
  await desktop.click(last.x + last.width - 20, last.y + 20)
  await waitUntil('the window is closed', () => page.isClosed())
})

test('when the first turn fails before the window is open, the window shows the error once and offers a retry', async () => {
  const model = await startModelServer()
  model.reply = () => ({ status: 429 })
  await chooseOwnModel(user, model.url)

  const page = await tellAgent(user, 'tell me a story')
  await seen(page, 'Your API service is limiting requests.')
  model.reply = () => ({ text: 'Once upon a time' })
  // The agent's window doesn't have the focus, so its error message stays until the user turns to it.
  expect(await page.$$('.toast')).toHaveLength(1)
  await page.locator('.toast .btn').click()
  await seen(page, 'Once upon a time')
  await model.close()
})
