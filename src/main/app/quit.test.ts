import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Feature } from '../base/feature'
import { isAppQuitting } from '../base/quitting'
import { mainState } from '../base/state'
import { installFakeDesktop } from '../base/testing/fake-desktop'
import { QuitSequence } from './quit'

beforeEach(() => {
  vi.useFakeTimers()
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

function prepare(feature: Partial<Feature> = {}) {
  const desktop = installFakeDesktop()
  const steps: string[] = []
  const step = (name: string) => async () => void steps.push(name)
  const services = {
    ...desktop,
    features: [
      {
        name: 'runtime',
        stop: step('stop'),
        shutDown: step('shut down'),
        kill: () => void steps.push('kill'),
        ...feature,
      },
    ],
    stopListening: () => void steps.push('stop listening'),
    saveDrafts: async () => steps.push('save drafts') > 0,
    mayLoseDrafts: async () => false,
    flushStores: step('flush'),
    closeDatabase: () => void steps.push('close database'),
  }
  const quit = new QuitSequence(services)
  quit.install()
  return { desktop, steps, services, quit }
}

test('the first request to quit is held back until all data is saved and everything has stopped', async () => {
  const { desktop, steps } = prepare()
  expect(desktop.app.isPrevented('quitRequested')).toBe(true)
  await vi.waitFor(() => expect(desktop.app.quits).toBe(1))
  expect(steps).toEqual([
    'save drafts',
    'stop listening',
    'flush',
    'stop',
    'shut down',
    'kill',
    'flush',
    'close database',
  ])
  expect(desktop.app.isPrevented('quitRequested')).toBe(false)
})

test('further requests to quit wait for the same clean-up', async () => {
  let finish = () => {}
  const { desktop, steps } = prepare({
    shutDown: () =>
      new Promise<void>(resolve => {
        finish = resolve
      }),
  })
  desktop.app.isPrevented('quitRequested')
  await vi.waitFor(() => expect(steps).toContain('stop'))
  expect(desktop.app.isPrevented('quitRequested')).toBe(true)
  finish()
  await vi.waitFor(() => expect(desktop.app.quits).toBe(1))
  expect(steps.filter(step => step === 'save drafts')).toHaveLength(1)
  expect(desktop.app.isPrevented('quitRequested')).toBe(false)
})

test.each([
  ['a quit', 3_000, (quit: QuitSequence) => quit.quitCleanup('before-quit')],
  ['an update', 1_000, (quit: QuitSequence) => quit.prepareUpdateInstall()],
])('for %s a hanging process is killed after %d ms, and the data is saved', async (_, deadline, begin) => {
  const { steps, quit } = prepare({ shutDown: () => new Promise(() => {}) })
  const done = begin(quit)
  await vi.advanceTimersByTimeAsync(deadline - 1)
  expect(steps).not.toContain('kill')
  await vi.advanceTimersByTimeAsync(1)
  await done
  expect(steps.slice(-3)).toEqual(['kill', 'flush', 'close database'])
})

test('the runtime program ends only after it has restored the computer’s sound', async () => {
  const { steps, quit } = prepare({
    shutDown: ({ soundRestored }) => soundRestored.then(() => void steps.push('ended')),
  })
  let restored = () => {}
  mainState.systemAudioRestoring = new Promise(resolve => {
    restored = resolve
  })
  const done = quit.quitCleanup('before-quit')
  await vi.advanceTimersByTimeAsync(100)
  expect(steps).not.toContain('ended')
  restored()
  await done
  expect(steps).toContain('ended')
})

test('when drafts can’t be saved, the application goes on until the user agrees to lose them', async () => {
  const { desktop, steps, services } = prepare()
  const answers: ((mayLose: boolean) => void)[] = []
  services.saveDrafts = async () => false
  services.mayLoseDrafts = () => new Promise(resolve => answers.push(resolve))
  const ask = async () => {
    expect(desktop.app.isPrevented('quitRequested')).toBe(true)
    await vi.advanceTimersByTimeAsync(0)
  }
  await ask()
  await ask()
  expect([answers.length, isAppQuitting()]).toEqual([1, false])
  answers[0]!(false)
  await vi.advanceTimersByTimeAsync(10_000)
  expect([steps, desktop.app.quits]).toEqual([[], 0])

  await ask()
  answers[1]!(true)
  await vi.waitFor(() => expect(desktop.app.quits).toBe(1))
  expect(isAppQuitting()).toBe(true)
})

test('a failed step of the clean-up doesn’t keep the data from being saved', async () => {
  const { steps, quit } = prepare({ shutDown: () => Promise.reject(new Error('gone')) })
  await quit.quitCleanup('before-quit')
  expect(steps.slice(-2)).toEqual(['flush', 'close database'])
})

test('an update that can’t save the user’s work first isn’t installed, and the application goes on', async () => {
  const { desktop, steps, services, quit } = prepare()
  services.flushStores = () => Promise.reject(new Error('disk full'))
  await expect(quit.prepareUpdateInstall()).rejects.toThrow('disk full')
  await quit.recoverFromFailedInstall('disk full')
  expect(steps).toEqual(['save drafts'])
  expect(desktop.app.relaunches).toBe(0)
  expect(desktop.app.isPrevented('quitRequested')).toBe(true)
  await vi.waitFor(() => expect(desktop.app.quits).toBe(1))
})

test('when an update fails after the clean-up, the user is told and the application restarts', async () => {
  const { desktop, quit } = prepare()
  const told = vi.spyOn(desktop.dialogs, 'error')
  await quit.prepareUpdateInstall()
  await quit.recoverFromFailedInstall('更新包已损坏，请重新下载。')
  expect(told).toHaveBeenCalledWith(
    'The update could not be installed',
    'The update arrived damaged. Download it again.',
    'OK',
  )
  expect([desktop.app.relaunches, desktop.app.quits]).toEqual([1, 1])
  expect(desktop.app.isPrevented('quitRequested')).toBe(false)
})
