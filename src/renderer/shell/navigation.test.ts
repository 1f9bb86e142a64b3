import { expect, test } from 'vitest'
import { destinationOfCommand, destinationOfKeys } from './navigation'

const plain = { ctrlKey: false, metaKey: false, shiftKey: false, altKey: false }

test.each([
  [{ key: '1', metaKey: true }, 'notes'],
  [{ key: '1', ctrlKey: true }, 'notes'],
  [{ key: '5', ctrlKey: true }, 'stats'],
  [{ key: '6', ctrlKey: true }, undefined],
  [{ key: '1', ctrlKey: true, shiftKey: true }, undefined],
  [{ key: '1' }, undefined],
])('the keys %o show %s', (keys, view) => expect(destinationOfKeys({ ...plain, ...keys })?.view).toBe(view))

test.each([
  ['navigate:home', { view: 'notes' }],
  ['navigate:settings:about', { view: 'settings', settingsTab: 'about' }],
  ['navigate:help-do', undefined],
])('the menu command %s leads to %o', (command, destination) =>
  expect(destinationOfCommand(command)).toEqual(destination),
)
