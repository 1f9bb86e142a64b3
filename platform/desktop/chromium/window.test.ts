import { expect, test } from 'vitest'
import { Listeners } from '../listeners'
import type { ChromiumPage } from './page'
import { ChromiumWindow, type WindowKeeper } from './window'
import { FrameEvents, type FrameState, plainState, type WindowFrame } from './window-frame'

/** Records the changes that would be applied to the desktop. */
class CountingFrame implements WindowFrame {
  readonly events = new FrameEvents()
  readonly handle = 1
  readonly applied: (keyof FrameState)[][] = []
  apply(_state: FrameState, changed: ReadonlySet<keyof FrameState>): void {
    this.applied.push([...changed])
  }
  stayAbove(): void {}
  addView(): void {}
  focusPage(): void {}
  requestFocus(): void {}
  nameHost(): void {}
  pull(): void {}
  focus(): void {
    this.events.focused.emit()
  }
  raise(): void {}
  lower(): void {}
  repeatSize(): void {}
}

function openWindow() {
  const hear = (listener: () => void) => new Listeners().add(listener)
  const page = { onFirstPaint: hear, onLoadFinished: hear } as ChromiumPage
  const keeper = { workArea: () => ({ x: 0, y: 24, width: 1000, height: 700 }), onFocused() {} }
  const state = { ...plainState({ x: 0, y: 0, width: 400, height: 300 }), isVisible: false }
  const window = new ChromiumWindow(1, page, state, keeper as unknown as WindowKeeper)
  const frame = new CountingFrame()
  return { window, frame, state }
}

test('a window answers from its own state, and applies only real changes to the desktop', () => {
  const { window, frame } = openWindow()
  window.attach(frame)
  frame.applied.length = 0
  window.center()
  window.show()
  expect(frame.applied).toEqual([['bounds'], ['isVisible']])
  expect(window.bounds()).toEqual({ x: 300, y: 224, width: 400, height: 300 })
  expect([window.isVisible(), window.isFocused()]).toEqual([true, true])
  for (let round = 0; round < 100; round++) {
    window.center()
    window.show()
    window.setContentSize({ width: 400, height: 300 })
    window.setShape(null)
    window.setIgnoreMouse(false)
  }
  expect(frame.applied).toHaveLength(2)
})

test('changes to a window that is still opening are applied once it is open', () => {
  const { window, frame } = openWindow()
  window.setBounds({ width: 500 })
  window.show()
  expect(window.isFocused()).toBe(false)
  window.attach(frame)
  expect(frame.applied).toHaveLength(1)
  expect([window.bounds().width, window.isVisible(), window.isFocused()]).toEqual([500, true, true])
})

test('a window that must not be maximised is restored when the user maximises it all the same', () => {
  const { window, frame, state } = openWindow()
  window.attach(frame)
  frame.events.changed.emit({ isMaximized: true })
  expect(window.isMaximized()).toBe(true)
  state.isMaximizable = false
  frame.applied.length = 0
  frame.events.changed.emit({ isMaximized: true })
  expect(frame.applied).toEqual([['isMaximized']])
  expect(window.isMaximized()).toBe(false)
})
