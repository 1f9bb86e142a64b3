/*
 * Runs `Personalization` with its real records against an in-memory back end and fake timers. The
 * tests edit through the public functions, move the clock with `pass`, and then compare what is
 * shown with what the back end has stored. `beforeEach` rebuilds the stored data and the object
 * under test, while the `api` mocks are shared, so their recorded calls have to be cleared.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AgentModelConfigView } from '#shared/agent/model'
import {
  type AgentMemory,
  type AgentMemoryUpdate,
  agentMemorySchema,
  type StyleProfile,
  styleProfileSchema,
} from '#shared/agent/records'
import type { AgentModelSource } from '#shared/settings/vocabulary'
import { Personalization, type PersonalizationApi } from './personalization'

let source: AgentModelSource
let memories: Record<AgentModelSource, AgentMemory>
let style: StyleProfile
/**
 * How many milliseconds the next requests for the memory take, one after the other. Any further ones take
 * none.
 */
let delays: number[]
/**
 * Even a delay of 0 is a timer, so a memory request is answered only once a test moves the clock.
 */
const afterDelay = () => new Promise<void>(resolve => setTimeout(resolve, delays.shift() ?? 0))

const api: PersonalizationApi = {
  agentModelConfigGet: async () => ({ source }) as AgentModelConfigView,
  agentGetMemory: vi.fn(async (scope: AgentModelSource = 'nuv') => {
    // Read before the delay: the answer holds what was stored when the request was sent.
    const stored = memories[scope]
    await afterDelay()
    return stored
  }),
  agentPutMemory: vi.fn(async (update: AgentMemoryUpdate, scope: AgentModelSource = 'nuv') => {
    await afterDelay()
    // Written after the delay, so a slow save changes the store only when its answer comes.
    // `updatedAt` reveals that a save has taken place.
    memories[scope] = { ...update, updatedAt: 'now' }
    return memories[scope]
  }),
  async agentDeleteMemory(scope = 'nuv') {
    await afterDelay()
    memories[scope] = agentMemorySchema.parse({})
    return memories[scope]
  },
  getStyleProfile: async () => ({ ok: true as const, profile: style }),
  putStyleProfile: vi.fn<PersonalizationApi['putStyleProfile']>(async update => {
    style = { ...style, ...update }
    return { ok: true, profile: style }
  }),
  agentByokGetStyleProfile: async () => ({ ok: true as const, profile: styleProfileSchema.parse({}) }),
  agentByokPutStyleProfile: vi.fn<PersonalizationApi['agentByokPutStyleProfile']>(),
}

let personalization: Personalization
const shown = () => {
  const { agentMemory, memoryLoadState, memorySaveState } = personalization.read()
  return [agentMemory.memory, memoryLoadState, memorySaveState]
}
/**
 * The async variant also lets promises settle between timers, which the chain of requests depends
 * on.
 */
const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)

beforeEach(async () => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  vi.spyOn(console, 'error').mockReturnValue()
  source = 'nuv'
  memories = {
    nuv: { memory: 'Likes tea', isEnabled: false, updatedAt: null },
    byok: { memory: 'Lives in Rome', isEnabled: true, updatedAt: null },
  }
  style = styleProfileSchema.parse({})
  delays = []
  personalization = new Personalization(api)
})
afterEach(() => vi.useRealTimers())

/**
 * The configured source matches the initial scope here, so the memory is requested once and uses
 * up one entry of `delays`.
 */
async function open() {
  personalization.open('ada')
  await pass(0)
}

test('text typed while the memory is loading stays, and is saved a moment after the last edit', async () => {
  delays = [5000]
  await open()
  personalization.setAgentMemory('Likes')
  await pass(5000)
  expect(shown()).toEqual(['Likes', 'loaded', 'dirty'])
  // Only the text was edited, so the switch takes the stored `false` over the initial `true`.
  expect(personalization.read().agentMemory.isEnabled).toBe(false)
  await pass(500)
  personalization.setAgentMemory('Likes coffee')
  // The edit at 5500 ms replaces the timer due at 5600 with one due at 6100. The clock now stands
  // at 6099.
  await pass(599)
  expect(memories.nuv.memory).toBe('Likes tea')
  // Covers the save timer and the short timer of the request that it starts.
  await pass(2)
  expect(memories.nuv.memory).toBe('Likes coffee')
  expect(shown()).toEqual(['Likes coffee', 'loaded', 'saved'])
})

test('an edit that the user undoes, even before the memory has loaded, is not saved', async () => {
  delays = [1000]
  await open()
  personalization.setAgentMemory('x')
  // Back at the initial empty text, this counts as no change, so the loaded text replaces it.
  personalization.setAgentMemory('')
  await pass(1000)
  personalization.setAgentMemory('Likes tea.')
  personalization.setAgentMemory('Likes tea')
  expect(shown()).toEqual(['Likes tea', 'loaded', 'saved'])
  await pass(2000)
  expect(api.agentPutMemory).not.toHaveBeenCalled()
})

test('a switch that is turned back while its change is being saved is saved again', async () => {
  await open()
  delays = [3000]
  personalization.toggleAgentMemory()
  await pass(700)
  // The save sent at 600 ms is still under way, and the switch again equals the last known stored
  // value, so no timer starts. The answer at 3600 ms reveals the difference, and a second save
  // follows at 4200 ms.
  personalization.toggleAgentMemory()
  await pass(5000)
  expect(memories.nuv.isEnabled).toBe(false)
  expect(shown()).toEqual(['Likes tea', 'loaded', 'saved'])
})

test('each model source has a memory of its own, and the last edit is saved for the source that it was made for', async () => {
  await open()
  personalization.setAgentMemory('Likes green tea')
  source = 'byok'
  // Waits for the configuration but not for the records to load, hence the `pass(0)` after it.
  await personalization.refresh()
  await pass(0)
  expect(shown()).toEqual(['Lives in Rome', 'loaded', 'saved'])
  await pass(1000)
  expect(memories).toMatchObject({
    nuv: { memory: 'Likes green tea' },
    byok: { memory: 'Lives in Rome', updatedAt: null },
  })
  expect(api.agentByokPutStyleProfile).not.toHaveBeenCalled()
})

test('after another user has signed in, nothing of the previous one is shown or saved', async () => {
  await open()
  personalization.setAgentMemory('Secret')
  memories.nuv = agentMemorySchema.parse({ memory: 'Eve' })
  personalization.open('eve')
  // Checked before the clock moves: the old records are replaced at once, not when the new ones
  // have loaded.
  expect(shown()[0]).toBe('')
  await pass(1000)
  expect(shown()[0]).toBe('Eve')
  personalization.open(null)
  expect(shown()).toEqual(['', 'unauthenticated', 'idle'])
  expect(api.agentPutMemory).not.toHaveBeenCalled()
})

test('text typed while the memory is being cleared stays', async () => {
  await open()
  delays = [1000]
  personalization.clearAgentMemory()
  expect(shown()[2]).toBe('saving')
  // This edit's save comes due at 600 ms but waits for the deletion, which ends at 1000 ms. Sent
  // earlier, it would be wiped out by the deletion.
  personalization.setAgentMemory('New')
  await pass(2000)
  expect(memories.nuv.memory).toBe('New')
})

test('a memory that doesn’t load in time can be loaded again', async () => {
  const told = vi.fn()
  personalization.onFailure(told)
  delays = [20_000]
  await open()
  // The time limit for loading, reached before the answer due at 20 s.
  await pass(12_000)
  expect(shown()).toEqual(['', 'error', 'error'])
  expect(told).toHaveBeenCalledExactlyOnceWith('加载记忆失败', 'get')
  await personalization.refresh()
  await pass(0)
  expect(shown()[1]).toBe('loaded')
})

test('when the back end refuses the profile, the user learns why, and the text is saved with the next edit', async () => {
  const told = vi.fn()
  personalization.onFailure(told)
  await open()
  vi.mocked(api.putStyleProfile).mockResolvedValueOnce({ ok: false, code: 'busy', message: 'Later' })
  personalization.setStyleInfluences('x'.repeat(600))
  await pass(600)
  expect(told).toHaveBeenCalledExactlyOnceWith('Later', 'put')
  expect(personalization.read()).toMatchObject({ saveState: 'error', loadState: 'loaded' })
  // A failed save isn't repeated by itself. The next edit sends the whole profile, including the
  // text refused before, which was cut to 500 characters when it was entered.
  personalization.setAdditionalContext('Rome')
  await pass(600)
  expect(style).toMatchObject({ styleInfluences: 'x'.repeat(500), additionalContext: 'Rome' })
})
