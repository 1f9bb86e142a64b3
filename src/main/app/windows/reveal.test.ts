import { expect, test } from 'vitest'
import type { MainProcessState } from '../../base/state'
import { installFakeDesktop } from '../../base/testing/fake-desktop'
import { sampleSession, sampleSnapshot } from '../../base/testing/sample-snapshot'
import { mainWindowRevealer } from './reveal'

test.each<[string, Partial<Pick<MainProcessState, 'activeSession' | 'mainWindowBeforeRestart'>>, boolean[]]>([
  ['takes the focus', {}, [true, true]],
  ['leaves the focus to whoever dictates already', { activeSession: sampleSession() }, [true, false]],
  [
    'leaves the focus after a crash to whoever writes elsewhere',
    { mainWindowBeforeRestart: 'behind' },
    [true, false],
  ],
  [
    'stays closed after a crash for whoever had closed it',
    { mainWindowBeforeRestart: 'closed' },
    [false, false],
  ],
])('the main window %s', (_, { activeSession = null, mainWindowBeforeRestart = null }, seen) => {
  const window = installFakeDesktop().windows.create({ width: 1, height: 1, show: false, page: {} })
  const lastBroadcastedSnapshot = sampleSnapshot({ activeSession })
  const state = {
    mainWindow: window,
    mainReadyToShow: true,
    lastBroadcastedSnapshot,
    mainWindowBeforeRestart,
  }
  mainWindowRevealer(state, () => {})()
  expect([window.isVisible(), window.isFocused()]).toEqual(seen)
})
