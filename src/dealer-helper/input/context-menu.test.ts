/*
 * Opens the menu of a pane on a sample desktop, which keeps the items instead of drawing them. The
 * tests compare the labels or click an item by its label, then look at what reached the clipboard,
 * the browser, the notes or the workspace's page. Labels are Chinese unless a test changes the
 * language in the workspace's snapshot.
 */
import { expect, test, vi } from 'vitest'
import type { MenuTarget } from '#desktop/contract'
import { openSampleWorkspace } from '../testing/sample-workspace'
import { showPaneContextMenu } from './context-menu'

const NOTHING_SPECIAL: MenuTarget = {
  point: { x: 0, y: 0 },
  selectionText: '',
  linkUrl: '',
  isEditable: false,
}

/**
 * The page gets its address and title before the menu opens. A test names only the parts of the
 * target that differ from a click on plain text.
 */
function openMenu(target: Partial<MenuTarget>, address = 'https://example.com/bees') {
  const workspace = openSampleWorkspace('google')
  const { manager, desktop } = workspace
  const { page } = workspace.view('google')
  page.address = address
  page.pageTitle = 'Bees'
  showPaneContextMenu(manager, workspace.group('google'), {
    ...NOTHING_SPECIAL,
    ...target,
  })
  const items = desktop.menus.popped
  return {
    ...workspace,
    page,
    /** Labels of the menu items, with disabled ones in brackets. */
    labels: items.map(({ label = '-', enabled = true }) => (enabled ? label : `(${label})`)),
    // Looks the item up when called, so it also finds items of a menu opened later. An unknown
    // label throws and fails the test.
    choose: (label: string) => desktop.menus.popped.find(item => item.label === label)!.click!(null),
  }
}

// The sample page has no history, so back and forward are disabled. The selection " bees " is
// still text after trimming, which enables copying and cutting and adds the item for the notes.
test.each([
  ['plain text', {}, ['(后退)', '(前进)', '刷新', '-', '(复制)', '全选', '-', '复制当前页面链接']],
  [
    'a selection in a field',
    { selectionText: ' bees ', isEditable: true },
    [
      '(后退)',
      '(前进)',
      '刷新',
      '-',
      '复制',
      '剪切',
      '粘贴',
      '全选',
      '-',
      '复制当前页面链接',
      '-',
      '将所选内容发送到笔记',
    ],
  ],
  [
    'a link',
    { linkUrl: 'https://example.com/a' },
    [
      '在浏览器中打开链接',
      '复制链接地址',
      '-',
      '(后退)',
      '(前进)',
      '刷新',
      '-',
      '(复制)',
      '全选',
      '-',
      '复制当前页面链接',
    ],
  ],
])('the menu of %s', (_, target, labels) => expect(openMenu(target).labels).toEqual(labels))

test("the menu and its notices are in the user's language", async () => {
  const { manager, window, choose } = openMenu({})
  const uiLocale = { systemLocale: 'en-US', resolved: 'en' } as const
  // The menu translates its labels as it is built, so it must be opened again after the language
  // changes.
  manager.latestSnapshot = { ...manager.latestSnapshot!, uiLocale }
  showPaneContextMenu(manager, manager.groups[0]!, NOTHING_SPECIAL)
  choose('Copy page link')
  await vi.waitFor(() => expect(window.page.received('nuv:toast')).toEqual(['Link copied']))
})

test('a selection is sent to the notes with the address and title of its page', () => {
  const { manager, choose } = openMenu({ selectionText: ' bees\n' })
  const send = vi.spyOn(manager.options, 'onSendSelectionToNotes')
  choose('将所选内容发送到笔记')
  expect(send).toHaveBeenCalledWith({
    sourceId: 'google',
    selectionText: 'bees',
    sourceUrl: 'https://example.com/bees',
    sourceTitle: 'Bees',
  })
})

test('only web addresses are copied or opened in the browser', async () => {
  const { desktop, window, choose } = openMenu({ linkUrl: 'javascript:alert(1)' }, 'about:blank')
  // A known text on the clipboard shows that the refused copy left it alone, rather than emptying
  // it.
  await desktop.clipboard.writeText('before')
  choose('在浏览器中打开链接')
  choose('复制当前页面链接')
  expect([desktop.opened, await desktop.clipboard.readText()]).toEqual([[], 'before'])

  const web = openMenu({ linkUrl: 'https://example.com/a' })
  web.choose('在浏览器中打开链接')
  web.choose('复制当前页面链接')
  expect([web.desktop.opened, await web.desktop.clipboard.readText()]).toEqual([
    ['https://example.com/a'],
    'https://example.com/bees',
  ])
  await vi.waitFor(() => expect(web.window.page.received('nuv:toast')).toEqual(['已复制链接']))
  // Checked last, after the other workspace's notice has arrived, so that a wrong notice here
  // would have had time to show up.
  expect(window.page.received('nuv:toast')).toEqual([])
})
