// What scenarios of the agent do as its user. No key begins a dictation for it yet: a signal does, which
// `agent-dictation.mjs` hears in the application.
import type { Page } from 'puppeteer-core'
import { DictatingUser } from './dictating-user'

export function startAgentUser(): Promise<DictatingUser> {
  process.env.NODE_OPTIONS = `--import ${new URL('agent-dictation.mjs', import.meta.url)}`
  return DictatingUser.start()
}

/** Gives the page of the window that shows the conversation. */
export async function tellAgent(user: DictatingUser, words: string): Promise<Page> {
  process.kill(user.application.pid, 'SIGUSR2')
  await user.speak(words)
  await user.finish()
  return user.application.page('agent-window')
}

export function useOwnModel({ page }: DictatingUser, url: string, key = 'sk-0123456789'): Promise<void> {
  return page.evaluate(
    async ([baseUrl, key]) => {
      await nuv.agentModelConfigUpdate({ source: 'byok', baseUrl, model: 'large' })
      await nuv.agentModelConfigSetSecret({ slot: 'model', key })
    },
    [url, key] as const,
  )
}
