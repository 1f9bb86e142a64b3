/*
 * Builds the menu for a right click in a pane and shows it over the workspace's window. The
 * click's target decides which groups of items appear; the page's history and the selection decide
 * which items are enabled. Items act only when clicked: on the page itself, through the shared
 * pane actions, or by handing the selection to the manager's callback for the notes.
 */
import type { MenuItem, MenuTarget } from '#desktop/contract'
import { getDesktop } from '../../main/base/desktop'
import { copyLink, openInBrowser, performPaneAction } from '../panes/pane-actions'
import type { DealerPaneGroup } from '../panes/pane-group'
import { translator } from '../workspace/language'
import type { DealerWindowManager } from '../workspace/window-manager'

export function showPaneContextMenu(
  manager: DealerWindowManager,
  group: DealerPaneGroup,
  target: MenuTarget,
): void {
  const { shellWindow } = manager
  if (!shellWindow || shellWindow.isDestroyed()) return
  getDesktop().menus.popUp(paneMenu(manager, group, target), shellWindow, target.point)
}

function paneMenu(
  manager: DealerWindowManager,
  { sourceId, pageView: { page } }: DealerPaneGroup,
  { linkUrl, isEditable, ...target }: MenuTarget,
): MenuItem[] {
  const t = translator(manager)
  // A selection of nothing but spaces or line breaks counts as none: copying is disabled and the
  // item for the notes is left out.
  const selectionText = target.selectionText.trim()
  const hasSelection = selectionText !== ''
  // Returns a click handler, so the action runs when the item is chosen and not while the menu is
  // being built.
  const act = (action: Parameters<typeof performPaneAction>[2]) => () =>
    performPaneAction(manager, sourceId, action)
  const edit = (command: Parameters<typeof page.edit>[0]) => () => {
    // Ignore errors: the page may have closed while its menu was open.
    page.edit(command).catch(() => {})
  }
  const groups: MenuItem[][] = [
    linkUrl
      ? [
          { label: t('在浏览器中打开链接'), click: () => openInBrowser(linkUrl) },
          { label: t('复制链接地址'), click: () => copyLink(manager, linkUrl) },
        ]
      : [],
    [
      { label: t('后退'), enabled: page.canGoBack(), click: act('go-back') },
      { label: t('前进'), enabled: page.canGoForward(), click: act('go-forward') },
      { label: t('刷新'), click: act('reload') },
    ],
    [
      { label: t('复制'), enabled: hasSelection, click: edit('copy') },
      ...(isEditable
        ? [
            { label: t('剪切'), enabled: hasSelection, click: edit('cut') },
            { label: t('粘贴'), click: edit('paste') },
          ]
        : []),
      { label: t('全选'), click: edit('selectAll') },
    ],
    [{ label: t('复制当前页面链接'), click: act('copy-url') }],
    hasSelection
      ? [
          {
            label: t('将所选内容发送到笔记'),
            // The address and title are read at the click, whereas the selection is the one from
            // when the menu opened.
            click: () =>
              manager.options.onSendSelectionToNotes({
                sourceId,
                selectionText,
                sourceUrl: page.url(),
                sourceTitle: page.title(),
              }),
          },
        ]
      : [],
  ]
  // Empty groups go first, so that no separator stands at the top or beside another. Without a
  // link or selection, three groups remain, with two separators between them.
  return groups
    .filter(items => items.length)
    .flatMap((items, index) => (index ? [{ type: 'separator' as const }, ...items] : items))
}
