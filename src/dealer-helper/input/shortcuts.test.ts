/*
 * Sends key presses straight to the shortcut handler of a workspace with three sites, and checks
 * two things: what the workspace did, seen in its active site, order and reloads, and whether the
 * key was kept from the page. Tests can press several keys in a row, since the active site carries
 * over from one press to the next.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { KeyInput } from '#desktop/contract'
import type { DealerSourceId } from '#shared/settings/vocabulary'
import { openSampleWorkspace } from '../testing/sample-workspace'
import { handleDealerKeyboardShortcut } from './shortcuts'

let workspace: ReturnType<typeof openSampleWorkspace>

// The tests move the focus and close sites, so each needs a new workspace in the same order.
beforeEach(() => {
  workspace = openSampleWorkspace('google', 'baidu', 'grok')
})

/** Presses keys such as "ctrl+shift+t". Returns whether the workspace kept them from the page. */
function press(
  keys: string,
  {
    at = null as DealerSourceId | null,
    on = 'unknown' as 'unknown' | 'windows' | 'macos',
    type = 'keyDown',
    isInText = false,
  } = {},
): boolean {
  // Reversing puts the key first: "ctrl+shift+T" becomes T, shift, ctrl, and what follows the key
  // is the modifiers.
  const [key, ...modifiers] = keys.split('+').reverse() as [string, ...string[]]
  const has = (modifier: string) => modifiers.includes(modifier)
  const preventDefault = vi.fn()
  handleDealerKeyboardShortcut(
    workspace.manager,
    at,
    { preventDefault, defaultPrevented: false },
    {
      type: type as KeyInput['type'],
      key,
      code: '',
      control: has('ctrl'),
      meta: has('cmd'),
      alt: has('alt'),
      shift: has('shift'),
      isInText,
    },
    on,
  )
  // A key counts as kept when the handler prevented its default, whether or not the shortcut had
  // any effect.
  return preventDefault.mock.calls.length > 0
}

test('Ctrl+Tab moves the focus from site to site, and from the last to the first', () => {
  const { manager, view } = workspace
  const visited = ['ctrl+Tab', 'ctrl+Tab', 'ctrl+Tab', 'ctrl+shift+Tab'].map(keys => {
    // Pressed as on macOS to show that this shortcut uses Ctrl there too, not Cmd.
    press(keys, { on: 'macos' })
    return manager.activeSourceId
  })
  expect(visited).toEqual(['baidu', 'grok', 'google', 'grok'])
  expect(view('grok').page.hasFocus).toBe(true)
})

test('Ctrl+F6 moves the focus from a site to the headers, where no site is active, and back', () => {
  const { manager, view, window } = workspace
  const focusPage = vi.spyOn(window, 'focusPage')
  press('ctrl+F6', { at: 'baidu' })
  expect([focusPage.mock.calls.length, manager.activeSourceId]).toEqual([1, null])
  // Pressed with no site focused and none active, so the focus goes to the first site, google.
  press('ctrl+F6')
  expect(view('google').page.hasFocus).toBe(true)
})

test('a shortcut applies to the focused site, otherwise to the active one, otherwise to the first', () => {
  const { view, manager } = workspace
  const reloads = () => workspace.order().map(id => view(id).page.reloads)
  // No site has the focus here, so google is reloaded. The next press, in grok, makes grok active,
  // and the last one therefore reloads grok again: 1, 0 and 2.
  press('ctrl+r')
  press('ctrl+r', { at: 'grok' })
  expect(manager.activeSourceId).toBe('grok')
  press('ctrl+r')
  expect(reloads()).toEqual([1, 0, 2])
})

test('shortcuts expand and collapse a site, and reopen a closed one in its place', () => {
  const { manager, order } = workspace
  press('ctrl+shift+D', { at: 'baidu' })
  expect(manager.expandedSourceId).toBe('baidu')
  // The same keys collapse the site again when it is already expanded.
  press('ctrl+shift+D', { at: 'baidu' })
  expect(manager.expandedSourceId).toBe(null)

  press('ctrl+w', { at: 'baidu', on: 'windows' })
  expect(order()).toEqual(['google', 'grok'])
  press('ctrl+shift+T')
  // The closed site returns between its old neighbours, not at the end.
  expect(order()).toEqual(['google', 'baidu', 'grok'])
})

// The two rows with Ctrl+Left differ only in whether the cursor is in text: there the page needs
// the key, elsewhere it means going back and is kept even without any history.
test.each([
  ['zoom', 'ctrl+=', {}, true],
  ['going back where there is nothing to go back to', 'ctrl+ArrowLeft', {}, true],
  ['moving by words', 'ctrl+ArrowLeft', { isInText: true }, false],
  ['copying', 'ctrl+c', {}, false],
  ['closing, which the menu of macOS does', 'cmd+w', { on: 'macos' }, false],
  ['a key with Alt', 'ctrl+alt+r', {}, false],
  ['a key that is let go', 'ctrl+r', { type: 'keyUp' }, false],
] as const)(
  'the workspace keeps a key from the site only if it is a shortcut: %s',
  (_, keys, options, isKept) => expect(press(keys, { at: 'google', ...options })).toBe(isKept),
)
