/*
 * Checks the toast store and the placement function without rendering anything. Fake timers
 * replace the clock, so exit and collapse delays pass only when a test advances them, to the
 * millisecond.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { placeToasts, ToastStack } from './toast-stack'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const messages = (stack: ToastStack) => stack.read().toasts.map(({ message }) => message)

test('a fourth toast replaces the oldest one immediately', () => {
  const stack = new ToastStack()
  for (const message of ['one', 'two', 'three', 'four']) stack.show(message)
  expect(messages(stack)).toEqual(['two', 'three', 'four'])
})

test("a toast disappears after its time, but not while the stack is expanded, nor if it can't be closed", () => {
  const stack = new ToastStack()
  stack.show('usual')
  stack.show('stays', { autoDismiss: false })
  stack.show('works', { closable: false })
  vi.advanceTimersByTime(2900)
  stack.expand()
  vi.advanceTimersByTime(10_000)
  stack.collapse()
  // After the stack has collapsed, the full time until a toast disappears starts again.
  vi.advanceTimersByTime(200 + 2999)
  expect(messages(stack)).toEqual(['usual', 'stays', 'works'])
  // The last millisecond starts the exit of "usual"; it stays in the list as a leaving toast for
  // 200 ms more.
  vi.advanceTimersByTime(1 + 200)
  expect(messages(stack)).toEqual(['stays', 'works'])
})

test("closing all toasts removes one after another, except those that can't be closed", () => {
  const stack = new ToastStack()
  for (const message of ['one', 'two']) stack.show(message)
  stack.show('works', { closable: false })
  stack.dismissAll()
  vi.advanceTimersByTime(0)
  expect(stack.read().toasts.map(({ isLeaving }) => isLeaving)).toEqual([true, false, false])
  // The second toast starts to leave after 70 ms and is removed 200 ms later, at 270.
  vi.advanceTimersByTime(270)
  expect(messages(stack)).toEqual(['works'])
})

test('toasts are placed in a pile, and in a list when the stack is expanded', () => {
  // The second toast is lifted by 14 + (76 - 60) = 30. The third is taller than the newest, so it
  // gets only 2 * 14 = 28.
  const collapsed = placeToasts([76, 60, 100], false)
  expect(collapsed).toEqual({
    height: 104,
    places: [
      { lift: 0, scale: 1 },
      { lift: 30, scale: 0.96 },
      { lift: 28, scale: 0.92 },
    ],
  })
  // Each lift is the previous one plus that toast's height and a gap of 10: 0 + 76 + 10 = 86, then
  // 86 + 60 + 10 = 156.
  const expanded = placeToasts([76, 60, 100], true)
  expect([expanded.height, ...expanded.places.map(({ lift }) => lift)]).toEqual([256, 0, 86, 156])
})
