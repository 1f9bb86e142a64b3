/*
 * Starts three changes of one store at once and checks that the memory and the style profile,
 * which share a file, both survive. It then deletes the memory and checks that the style profile
 * stays.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, test } from 'vitest'
import { ByokPersonalizationStore } from './personalization-store'

test('simultaneous changes of memory and style are both saved, and the last style profile counts', async () => {
  const folder = await mkdtemp(path.join(tmpdir(), 'personalization-'))
  const store = new ByokPersonalizationStore(path.join(folder, 'home-agent', 'byok.json'), () => 'now')
  const style = (styleInfluences: string) => ({ styleInfluences, additionalContext: '', isEnabled: true })
  // None of these calls waits for the one before. They queue in the order of the calls, which is
  // why 'warm' replaces 'terse'.
  await Promise.all([
    store.putStyleProfile(style('terse')),
    store.put({ memory: 'Likes tea', isEnabled: false }),
    store.putStyleProfile(style('warm')),
  ])
  expect(await store.read()).toEqual({
    memory: { memory: 'Likes tea', isEnabled: false, updatedAt: 'now' },
    styleProfile: { ...style('warm'), styleSummary: '', updatedAt: 'now' },
  })
  expect(await store.delete()).toEqual({ memory: '', isEnabled: true, updatedAt: null })
  expect((await store.getStyleProfile()).styleInfluences).toBe('warm')
  await rm(folder, { recursive: true })
})
