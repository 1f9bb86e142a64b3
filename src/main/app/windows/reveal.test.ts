import { expect, test } from 'vitest'
import { installFakeDesktop } from '../../base/testing/fake-desktop'
import { sampleSession, sampleSnapshot } from '../../base/testing/sample-snapshot'
import { mainWindowRevealer } from './reveal'

test.each([
  ['takes the focus', null, true],
  ['leaves the focus to whoever dictates already', sampleSession(), false],
])('the main window %s when it shows itself', (_, activeSession, isFocused) => {
  const window = installFakeDesktop().windows.create({ width: 1, height: 1, show: false, page: {} })
  const lastBroadcastedSnapshot = sampleSnapshot({ activeSession })
  mainWindowRevealer({ mainWindow: window, mainReadyToShow: true, lastBroadcastedSnapshot }, () => {})()
  expect([window.isVisible(), window.isFocused()]).toEqual([true, isFocused])
})
