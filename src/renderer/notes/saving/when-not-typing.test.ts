import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { whenNotTyping } from './when-not-typing'

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('requestIdleCallback', (run: () => void) => run())
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a text is saved after the user has composed a word, or after 10 s at the latest', async () => {
  const page = new EventTarget()
  const whenIdle = whenNotTyping(page)
  const steps: string[] = []
  const store = () => steps.push('stored')
  page.addEventListener('compositionend', () => setTimeout(() => steps.push('brought in')))

  page.dispatchEvent(new Event('compositionstart'))
  whenIdle(store)
  await vi.advanceTimersByTimeAsync(5_000)
  expect(steps).toEqual([])
  page.dispatchEvent(new Event('compositionend'))
  await vi.advanceTimersByTimeAsync(0)
  expect(steps).toEqual(['brought in', 'stored'])

  page.dispatchEvent(new Event('compositionstart'))
  whenIdle(store)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(steps).toEqual(['brought in', 'stored', 'stored'])
})
