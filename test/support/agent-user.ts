// Helpers for tests of the agent. No hotkey starts a dictation to the agent yet, so the developer tools
// direct the next dictation to it.
import type { Page } from 'puppeteer-core'
import { waitUntil } from '../../platform/virtual-desktop/wait-until'
import { DictatingUser } from './dictating-user'
import { startModelServer } from './model-server'

export const startAgentUser = () => DictatingUser.start({ isDevelopment: true })

/** Starts a user whose agent uses a language model that the test plays. */
export async function startAgentWithModel() {
  const [user, model] = await Promise.all([startAgentUser(), startModelServer()])
  await chooseOwnModel(user, model.url)
  return { user, model }
}

/** Dictates a message to the agent. Resolves to the page of the agent's window. */
export async function tellAgent(user: DictatingUser, words: string): Promise<Page> {
  await user.page.evaluate(() => nuv.__dev!.setHudState({ state: 'idle', action: 'agent' }))
  await user.beginToSpeak(words)
  await user.finish()
  return user.application.page('agent-window')
}

/** Resolves when the agent's window is on the screen: its page may show text before it has its position. */
export const agentWindowIsShown = ({ desktop }: DictatingUser) =>
  waitUntil('the window is on the screen', () =>
    desktop.run('xdotool', 'search', '--onlyvisible', '--name', '^Nuvra Agent$'),
  )

export function chooseOwnModel({ page }: DictatingUser, url: string, key = 'sk-0123456789'): Promise<void> {
  return page.evaluate(
    async ([baseUrl, key]) => {
      await nuv.agentModelConfigUpdate({ source: 'byok', baseUrl, model: 'large' })
      await nuv.agentModelConfigSetSecret({ slot: 'model', key })
    },
    [url, key] as const,
  )
}

export const seen = (page: Page, words: string) =>
  waitUntil(`"${words}" is seen`, () =>
    page.evaluate(text => document.body?.textContent.includes(text), words).catch(() => false),
  )
