import { expect, test } from 'vitest'
import { pasteKeysOf } from './paste-keys'

test.each([
  ['Xfce4-terminal', true],
  ['gnome-terminal-server', true],
  ['org.wezfurlong.wezterm', true],
  ['Terminator', true],
  ['Termit', true],
  ['Zutty', true],
  ['dev.warp.Warp', true],
  ['com.raggesilver.BlackBox', true],
  ['app.drey.Warp', false],
  ['Mattermost', false],
])('a window with the name %s belongs to a terminal: %s', (name, isTerminal) => {
  expect(pasteKeysOf([name])?.isTerminal ?? false).toBe(isTerminal)
})
