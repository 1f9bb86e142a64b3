import { expect, test } from 'vitest'
import { installFakeDesktop } from '../base/testing/fake-desktop'
import { FakePage } from '../base/testing/fake-pages'
import { createUpdates } from './index'

test.each([
  ['1.2.3', '1.2.3'],
  ['1.2', '1.0.0'],
  ['../../terms', '1.0.0'],
  [undefined, '1.0.0'],
])('a request for the changelog of %s opens that of version %s', async (asked, version) => {
  const desktop = installFakeDesktop()
  const quit = { async prepareUpdateInstall() {}, async recoverFromFailedInstall() {} }
  const { feature } = createUpdates({ desktop, readDeviceId: async () => '', quit })
  await feature.requests?.openChangelog?.(new FakePage(1), asked)
  expect(desktop.opened).toEqual([expect.stringMatching(`/nuv/changelog/${version}\\?lang=(zh|en)$`)])
})
