// The application menu and the dock menu of the helper on macOS. Other systems have no such menus.
import { existsSync } from 'node:fs'
import path from 'node:path'
import type { Application, Desktop, MenuItem } from '#desktop/contract'
import type { SessionPlatform } from '#shared/dictation/records'
import { logError } from '../main/base/log'
import { platformName } from '../main/base/platform'

interface MenuActions {
  closeFocusedPane(): void
}

/**
 * Sets the application menu first, then the dock. `platform` only decides about the application
 * menu: the dock part depends on whether `app.dock` exists, so passing another platform doesn't
 * turn it off.
 */
export function installMenus(
  { app, menus }: Pick<Desktop, 'app' | 'menus'>,
  actions: MenuActions,
  platform: SessionPlatform = platformName(),
): void {
  // Control+W on Windows is handled by `handleDealerKeyboardShortcut` instead, which leaves the
  // key to this menu on macOS.
  menus.setApplicationMenu(platform === 'macos' ? buildDealerAppMenu(actions) : null)
  if (!app.dock) return
  app.dock.setMenu([{ label: '关闭并行搜索', click: () => app.quit() }])
  // The icon is optional: a missing file is skipped without a log entry, and an error is logged
  // but doesn't reach the caller. The dock's menu is already set by then.
  try {
    const icon = dealerIconPath(app)
    if (existsSync(icon)) app.dock.setIcon(icon)
  } catch (error) {
    logError('[dealer-helper] failed to set dock icon', error)
  }
}

/** Returns the helper's icon file. Development builds have another one, to tell them from installed ones. */
export function dealerIconPath(app: Pick<Application, 'folder' | 'isPackaged'>): string {
  return path.join(app.folder('resources'), app.isPackaged ? 'dealer-icon.png' : 'dealer-icon-dev.png')
}

export function buildDealerAppMenu({ closeFocusedPane }: MenuActions): MenuItem[] {
  // One object serves as all three separators.
  const separator: MenuItem = { type: 'separator' }
  // Only the item with `CmdOrCtrl+W` runs a callback of the helper; the other items that can be
  // clicked rely on their `role`.
  return [
    {
      label: 'Nuvra',
      submenu: [
        { role: 'services' },
        separator,
        { role: 'hide', label: '隐藏 Nuvra' },
        { role: 'hideOthers', label: '隐藏其他' },
        { role: 'unhide', label: '全部显示' },
        separator,
        { role: 'quit', label: '退出 Nuvra' },
      ],
    },
    {
      label: '文件',
      submenu: [{ label: '关闭窗口', accelerator: 'CmdOrCtrl+W', click: closeFocusedPane }],
    },
    {
      label: '编辑',
      submenu: [
        { role: 'undo', label: '撤销' },
        { role: 'redo', label: '重做' },
        separator,
        { role: 'cut', label: '剪切' },
        { role: 'copy', label: '复制' },
        { role: 'paste', label: '粘贴' },
        { role: 'selectAll', label: '全选' },
      ],
    },
    { label: '窗口', role: 'windowMenu' },
  ]
}
