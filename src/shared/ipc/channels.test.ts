import { expect, test } from 'vitest'
import { IPC_CHANNELS } from './channels'

const AREAS = [
  ['agentModelConfig', 'agent-model:'],
  ['agentWindow', 'agent-window:'],
  ['agent', 'agent:'],
  ['phoneMic', 'phone-mic:'],
  ['helpDo', 'help-do:'],
  ['phrases', 'phrases:'],
  ['dev', '__dev:'],
] as const

const IRREGULAR: Record<string, string> = {
  agentModelTest: 'nuv:agent-model:test',
  agentSearchTest: 'nuv:agent-model:test-search',
}

function expectedName(key: string): string {
  const [prefix, area] = AREAS.find(([start]) => new RegExp(`^${start}[A-Z]`).test(key)) ?? ['', '']
  const rest = key.slice(prefix.length).replace(/[A-Z]/g, letter => `-${letter.toLowerCase()}`)
  return IRREGULAR[key] ?? `nuv:${area}${rest.replace(/^-/, '')}`
}

test('every channel is named after its key, and no two share a name', () => {
  const keys = Object.keys(IPC_CHANNELS)
  expect(IPC_CHANNELS).toEqual(Object.fromEntries(keys.map(key => [key, expectedName(key)])))
  expect(new Set(Object.values(IPC_CHANNELS)).size).toBe(256)
})
