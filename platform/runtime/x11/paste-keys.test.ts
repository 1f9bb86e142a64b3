import { expect, test } from 'vitest'
import { pasteKeysOf } from './paste-keys'

test.each([
  ['Xfce4-terminal', true],
  ['gnome-terminal-server', true],
  ['org.wezfurlong.wezterm', true],
  ['Terminator', true],
  ['Mattermost', false],
])('the window of %s is that of a terminal: %s', (name, isTerminal) => {
  expect(pasteKeysOf([name])?.isTerminal ?? false).toBe(isTerminal)
})
