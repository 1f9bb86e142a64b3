import { beforeEach, expect, test, vi } from 'vitest'
import type { MenuItem } from '#desktop/contract'
import { type Host, initHost } from '../base/host'
import { mainState } from '../base/state'
import { type FakeDesktop, installFakeDesktop } from '../base/testing/fake-desktop'
import { sampleSession, sampleSnapshot } from '../base/testing/sample-snapshot'
import { rebuildAppMenu } from './menu'
import { createTray, updateTrayMenu } from './tray'

let desktop: FakeDesktop
const startSession = vi.fn(async () => sampleSession())
const stopSession = vi.fn(async () => null)
const sendDealerCommand = vi.fn(() => true)

beforeEach(() => {
  desktop = installFakeDesktop()
  initHost({ startSession, stopSession, sendDealerCommand } as Partial<Host> as Host)
})

const labels = (items: MenuItem[] | null) => items?.map(({ label }) => label)
const item = (items: MenuItem[] | null | undefined, label: string) =>
  items?.find(each => each.label === label)

test('the menu bar of macOS is rebuilt only when it would look different', () => {
  const install = vi.spyOn(desktop.menus, 'setApplicationMenu')
  rebuildAppMenu('macos')
  rebuildAppMenu('macos')
  expect(install).toHaveBeenCalledTimes(1)
  const start = () => item(item(desktop.menus.items, 'Dictation')?.submenu, 'Start dictation')
  expect(start()?.enabled).toBe(false)

  mainState.lastBroadcastedSnapshot = sampleSnapshot()
  rebuildAppMenu('macos')
  expect(start()?.enabled).toBe(true)
  start()?.click?.(null)
  expect(startSession).toHaveBeenCalled()

  mainState.dealerState = { ...mainState.dealerState, active: true, activeSourceId: 'google' }
  rebuildAppMenu('macos')
  const search = item(desktop.menus.items, 'Parallel search')?.submenu
  search?.find(({ id }) => id === 'dealer:reload')?.click?.(null)
  const command = { kind: 'perform-pane-action', sourceId: 'google', action: 'reload' }
  expect(sendDealerCommand).toHaveBeenCalledExactlyOnceWith(command)

  mainState.lastBroadcastedSnapshot = sampleSnapshot({ uiLocale: { systemLocale: 'zh-CN', resolved: 'zh' } })
  rebuildAppMenu('macos')
  expect(labels(desktop.menus.items)).toContain('并行搜索')
})

test('on other systems than macOS, the menu bar is removed once', () => {
  const install = vi.spyOn(desktop.menus, 'setApplicationMenu')
  for (let count = 0; count < 3; count++) rebuildAppMenu('unknown')
  expect(install.mock.calls).toEqual([[null]])
})

test('the tray item starts or stops a dictation by the state at the time of the click', () => {
  createTray()
  const { tray } = desktop.menus
  expect(item(tray.items, 'Start dictation')?.enabled).toBe(false)
  mainState.lastBroadcastedSnapshot = sampleSnapshot()
  updateTrayMenu()
  const start = item(tray.items, 'Start dictation')
  expect(start?.enabled).toBe(true)

  mainState.activeSession = sampleSession()
  start?.click?.(null)
  expect(stopSession).toHaveBeenCalledWith('click', { returnFocusAfterCommit: true })
  updateTrayMenu()
  expect(labels(tray.items)).toEqual(['Show main window', 'Stop dictation', undefined, 'Quit Nuvra'])
})
