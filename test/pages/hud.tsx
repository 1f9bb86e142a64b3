import { createRoot, type Root } from 'react-dom/client'
import type { AppSnapshot } from '#shared/snapshot/records'
import { I18nProvider } from '../../src/renderer/base/i18n'
import { Hud } from '../../src/renderer/hud/Hud'

const polledSessions: string[] = []
let root: Root | undefined

Object.assign(globalThis, {
  nuv: {
    getAudioLevels: async (sessionId: string) => {
      polledSessions.push(sessionId)
      return { levels: [0.5] }
    },
  },
})

export function show(snapshot: AppSnapshot): void {
  root ??= createRoot(document.body.appendChild(document.createElement('div')))
  root.render(
    <I18nProvider language="en">
      <Hud snapshot={snapshot} />
    </I18nProvider>,
  )
}

/** What can be read, and the buttons in square brackets. */
export function read(): string {
  const buttons = [...document.querySelectorAll('button')].map(button => `[${button.ariaLabel}]`)
  return [document.body.textContent.trim(), ...buttons].join(' ').trim()
}

export const phase = () => document.querySelector<HTMLElement>('.hud')?.dataset.phase ?? 'hidden'
export const forgetPolls = () => polledSessions.splice(0)
