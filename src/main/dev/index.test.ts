import { expect, test } from 'vitest'
import { installFakeDesktop } from '../base/testing/fake-desktop'
import { developerTools } from '.'

test('packaged builds refuse all developer tools', async () => {
  const { shortcuts, registeredShortcuts } = installFakeDesktop()
  const { requests = {}, afterWindows } = developerTools(shortcuts, { isPackaged: true } as never)
  afterWindows?.()
  expect(registeredShortcuts.size).toBe(0)
  expect(Object.keys(requests)).toEqual(['devReplayAsr', 'devProbeWsConnect'])
  for (const refuse of Object.values(requests) as (() => Promise<unknown>)[]) {
    await expect(refuse()).rejects.toThrow('disabled in packaged builds')
  }
})
