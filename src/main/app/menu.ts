// The menu bar, which only macOS has.
import type { AppWindow, MenuItem } from '#desktop/contract'
import type { Translate } from '#shared/i18n/translate'
import { getDesktop } from '../base/desktop'
import { currentUiLanguage, mt } from '../base/language'
import { platformName } from '../base/platform'
import { mainState } from '../base/state'
import { actOnDealerPane, dispatchMenuCommand, type MenuCommand } from './menu-commands'

export interface AppMenuState {
  dealerOpen: boolean
  authed: boolean
  sessionActive: boolean
  t: Translate
  dispatch: (command: MenuCommand) => void
  /**
   * Closes the focused window. `null` means that the focus is in a window of another process: then the
   * focused pane of the parallel search is closed.
   */
  closeFocusedWindow: (window: AppWindow | null) => void
}

const NO_MENU = 'null'
const separator: MenuItem = { type: 'separator' }

export function buildAppMenuTemplate(state: AppMenuState): MenuItem[] {
  const { authed, sessionActive, t, dispatch } = state
  const command = (label: string, name: MenuCommand, accelerator?: string, enabled = true): MenuItem => ({
    id: name,
    label,
    accelerator,
    enabled,
    click: () => dispatch(name),
  })
  const application = [
    command(t('关于 Nuvra'), 'navigate:settings:about'),
    separator,
    command(t('偏好设置...'), 'navigate:settings', 'Cmd+,'),
    separator,
    { role: 'services' },
    separator,
    { role: 'hide', label: t('隐藏 Nuvra') },
    { role: 'hideOthers', label: t('隐藏其他') },
    { role: 'unhide', label: t('全部显示') },
    separator,
    { role: 'quit', label: t('退出 Nuvra') },
  ] satisfies MenuItem[]
  const dictation = [
    command(t('开始听写'), 'session:start', undefined, authed && !sessionActive),
    command(t('停止听写'), 'session:stop', undefined, sessionActive),
    command(t('取消会话'), 'session:cancel', 'Esc', sessionActive),
  ]
  const file = [{ label: t('关闭窗口'), accelerator: 'CmdOrCtrl+W', click: state.closeFocusedWindow }]
  const edit = [
    { role: 'undo', label: t('撤销') },
    { role: 'redo', label: t('重做') },
    separator,
    { role: 'cut', label: t('剪切') },
    { role: 'copy', label: t('复制') },
    { role: 'paste', label: t('粘贴') },
    { role: 'selectAll', label: t('全选') },
  ] satisfies MenuItem[]
  const view = [
    command(t('笔记'), 'navigate:notes', 'CmdOrCtrl+1'),
    command(t('常用语'), 'navigate:phrases', 'CmdOrCtrl+2'),
    command(t('词典'), 'navigate:dictionary', 'CmdOrCtrl+3'),
    command(t('历史'), 'navigate:history', 'CmdOrCtrl+4'),
    command(t('使用统计'), 'navigate:stats', 'CmdOrCtrl+5'),
    command(t('设置'), 'navigate:settings'),
    separator,
    command(t('收起 / 展开笔记侧栏'), 'notes:toggle-sidebar', 'CmdOrCtrl+B'),
    separator,
    { role: 'togglefullscreen', label: t('切换全屏') },
  ] satisfies MenuItem[]
  const dealer = [
    command(t('下一个来源'), 'dealer:cycle-next', 'Ctrl+Tab'),
    command(t('上一个来源'), 'dealer:cycle-prev', 'Ctrl+Shift+Tab'),
    separator,
    command(t('后退'), 'dealer:back', 'CmdOrCtrl+Left'),
    command(t('前进'), 'dealer:forward', 'CmdOrCtrl+Right'),
    command(t('刷新'), 'dealer:reload', 'CmdOrCtrl+R'),
    separator,
    command(t('展开 / 收起'), 'dealer:toggle-expand', 'Shift+CmdOrCtrl+D'),
    command(t('复制链接'), 'dealer:copy-url', 'Shift+CmdOrCtrl+C'),
    separator,
    command(t('重新打开刚关闭的来源'), 'dealer:reopen-closed', 'Shift+CmdOrCtrl+T'),
  ]
  const help = [
    command(t('报告问题 / 提交反馈'), 'navigate:settings:about'),
    separator,
    command(t('官方网站'), 'help:open-website'),
  ]
  return [
    { label: 'Nuvra', submenu: application },
    { label: t('听写'), submenu: dictation },
    { label: t('文件'), submenu: file },
    { label: t('编辑'), submenu: edit },
    { label: t('视图'), submenu: view },
    ...(state.dealerOpen ? [{ label: t('并行搜索'), submenu: dealer }] : []),
    { label: t('窗口'), role: 'windowMenu' },
    { label: t('帮助'), submenu: help },
  ]
}

/** Updates the menu bar if it would look different. Called after nearly every snapshot. */
export function rebuildAppMenu(platform = platformName()): void {
  const { menus } = getDesktop()
  const dealerOpen = mainState.dealerState.active
  const authed = mainState.lastBroadcastedSnapshot?.auth.status === 'authenticated'
  const sessionActive = mainState.activeSession !== null
  const flags = [dealerOpen, authed, sessionActive].map(Number)
  const signature = platform === 'macos' ? [...flags, currentUiLanguage()].join('|') : NO_MENU
  if (signature === mainState.appMenuLastSignature) return
  mainState.appMenuLastSignature = signature
  menus.setApplicationMenu(
    signature === NO_MENU
      ? null
      : buildAppMenuTemplate({
          dealerOpen,
          authed,
          sessionActive,
          t: mt,
          dispatch: dispatchMenuCommand,
          closeFocusedWindow: window => (window ? window.close() : actOnDealerPane('close')),
        }),
  )
}
