/*
 * Checks how key presses and menu commands are turned into destinations, without a page.
 */
import { expect, test } from 'vitest'
import { destinationOfCommand, destinationOfKeys } from './navigation'

/**
 * The order matters, as a digit stands for a place: 3 hits the settings, which digits don't open,
 * and 4 is past the end.
 */
const views = ['notes', 'phrases', 'settings'] as const
const plain = { ctrlKey: false, metaKey: false, shiftKey: false, altKey: false }

test.each([
  [{ key: '1', metaKey: true }, 'notes'],
  [{ key: '1', ctrlKey: true }, 'notes'],
  [{ key: '2', ctrlKey: true }, 'phrases'],
  [{ key: '3', ctrlKey: true }, undefined],
  [{ key: '4', ctrlKey: true }, undefined],
  [{ key: '1', ctrlKey: true, shiftKey: true }, undefined],
  [{ key: '1' }, undefined],
])('the keys %o show %s', (keys, view) =>
  expect(destinationOfKeys({ ...plain, ...keys }, views)?.view).toBe(view),
)

// `toEqual` ignores undefined members, so the first case passes although its result has a
// `settingsTab` key.
test.each([
  ['navigate:home', { view: 'notes' }],
  ['navigate:settings:about', { view: 'settings', settingsTab: 'about' }],
  ['navigate:help-do', undefined],
])('the menu command %s leads to %o', (command, destination) =>
  expect(destinationOfCommand(command, views)).toEqual(destination),
)
