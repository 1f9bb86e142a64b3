/**
 * Texts around all views: navigation, toasts, news about updates, and messages for when the application can't
 * work.
 */
export const shell: Record<string, string> = {
  关闭: 'Close',
  导航: 'Navigation',
  新建: 'New',
  账号: 'Account',
  识别历史: 'History',
  新建笔记: 'New note',
  新建常用语: 'New phrase',
  '加载中...': 'Loading…',
  '保存失败，请重试。': 'Your changes could not be saved. Try again.',

  '按一下，开口说': 'Press, and speak',
  '在任何应用里都可以。再按一下，整理好的文字就出现在光标处。':
    'Works in any application. Press again, and your words appear at the cursor, tidied up.',
  '用 {{key}} 结束，就会存成一篇笔记。': 'End with {{key}} instead, and they become a note.',
  还没有听写快捷键: 'No shortcut for dictation yet',
  '可以从菜单或托盘图标开始听写。': 'Start dictating from the menu or the tray icon.',

  正在检查更新: 'Checking for updates',
  '正在检查…': 'Checking…',
  '发现新版本 {{version}}': 'Version {{version}} is available',
  下载更新: 'Download',
  正在下载更新: 'Downloading the update',
  '正在准备更新…': 'Preparing the update…',
  新版本: 'The new version',
  '{{version}} 已就绪': '{{version}} is ready',
  重启即可完成更新: 'Restart to finish the update',
  重启更新: 'Restart',
  已是最新版本: 'Nuvra is up to date',
  '你正在使用最新版本的 Nuvra': 'You have the latest version',
  检查更新失败: 'Update check failed',
  下载更新失败: 'The update could not be downloaded',
  更新失败: 'The update failed',
  '更新包已损坏，请重新下载。': 'The update arrived damaged. Download it again.',
  '更新包的签名无效，未安装。': 'The update is not signed by the maker of Nuvra and was not installed.',
  '新版本需要更新的操作系统。': 'The new version needs a newer operating system.',
  '新版本没能在这台电脑上启动。': 'The new version did not start on this computer.',
  '开发模式不支持检查更新，请使用打包后的应用':
    'A development build can’t update itself. Use the packaged application.',
  请检查你的网络连接: 'Check your network connection',
  手动下载: 'Download in browser',
  '已更新到 {{name}}': 'Updated to {{name}}',
  更新完成: 'The update is installed',
  查看更新内容: 'What’s new',

  '需要更新 Nuvra': 'Nuvra needs an update',
  '此版本已停止支持，请更新后继续使用。': 'This version is no longer supported. Update to continue.',
  立即更新: 'Update now',
  重启安装: 'Restart and install',
  此页面无法显示: 'This page cannot be shown',
  '其他页面不受影响。': 'Everything else still works.',

  登录已失效: 'You were signed out',
  '您的登录已过期，请重新登录': 'Your session has expired. Sign in again.',
  确定: 'OK',

  '启动失败 · Startup Error': 'Startup error',
  'Nuvra 无法完成启动。': 'Nuvra could not finish booting.',
  '初始化失败：{{message}}': 'Starting failed: {{message}}',
  '无法加载初始快照。': 'Nuvra could not load its data.',
  '无法加载 HUD 快照。': 'The dictation display could not be loaded.',
  '无法加载快速笔记窗口。': 'The quick notes could not be loaded.',
  '无法加载调试面板。': 'The debug panel could not be loaded.',
  '无法加载 Dealer Workspace。': 'The search workspace could not be loaded.',
  '桌面桥接不可用，page-bridge 与 IPC 回退均未加载。':
    'The page has no connection to the application: neither its bridge nor the fallback was loaded.',
  渲染异常: 'Rendering error',
  'Nuvra 渲染失败。': 'Nuvra could not draw this window.',
  '渲染器发生异常：{{message}}': 'The window failed: {{message}}',
  '组件前后两次渲染执行的 Hook 数量不一致，通常是因为在条件分支里调用了 Hook。':
    'A component ran more hooks than in its last rendering, mostly because one is called in a condition.',
  '组件本次渲染执行的 Hook 数量比预期更少，通常是因为某个 Hook 被条件分支跳过了。':
    'A component ran fewer hooks than expected, mostly because a condition skips one.',
  '检测到无效的 Hook 调用，请检查 Hook 是否只在函数组件或自定义 Hook 顶层调用。':
    'A hook was called where none may be: hooks belong at the top of components and of other hooks.',
}
