import type { Desktop, StartFailure } from '#desktop/contract'
import { installDesktop } from '../base/desktop'
import { devLog } from '../base/dev-log'
import { diskFailure } from '../base/disk-failure'
import { logError } from '../base/log'
import { isAppQuitting } from '../base/quitting'
import { installSafeConsole } from '../base/safe-console'
import { type Composition, compose } from './application'
import { type BackendFollower, bootstrap } from './bootstrap'
import { Messenger } from './messenger'

/** Starts the application. If that fails, the user is told the reason and the application quits. */
export async function startApplication(
  desktop: Desktop,
  followBackend: BackendFollower = () => {},
): Promise<void> {
  const { app } = desktop
  installDesktop(desktop)
  installSafeConsole({ silence: app.isPackaged })
  // Failures of background tasks are only logged: the process must go on, since the user may be dictating.
  process.on('unhandledRejection', reason => logError('[nuv] unhandled rejection', reason))
  process.on('uncaughtException', error => logError('[nuv] uncaught exception', error))
  let composition: Composition | undefined
  try {
    composition = compose(desktop)
    await bootstrap(composition, followBackend)
  } catch (error) {
    // Ignore errors during a quit, which closes windows while the start may still be loading them.
    if (isAppQuitting()) return
    logError('[nuv] bootstrap failed', error)
    devLog('bootstrap failed', error)
    const messenger = composition?.messenger ?? new Messenger(desktop)
    await messenger.tell('Nuvra 无法启动', explain(error), {
      folder: app.folder('user-data'),
      logs: app.folder('logs'),
      reason: error instanceof Error ? error.message : '',
    })
    app.quit(1)
  }
}

function explain(error: unknown): string {
  const failure = diskFailure(error)
  if (failure === 'full') return '磁盘已满。请腾出一些空间，然后重新启动。\n\n{{folder}}'
  if (failure === 'protected') return 'Nuvra 无法写入它的数据文件夹。\n\n{{folder}}'
  const code = String((error as { code?: unknown } | null)?.code)
  if (code in BROWSER_FAILURES) return BROWSER_FAILURES[code as StartFailure]
  return '启动时出现意外错误。请重新启动。如果再次出现，原因记录在日志中：\n\n{{logs}}'
}

const BROWSER_FAILURES: Record<StartFailure, string> = {
  DISPLAY_MISSING: '无法连接到显示窗口的屏幕。请从桌面启动 Nuvra，或检查环境变量 DISPLAY。',
  BROWSER_MISSING: '没有找到用来显示窗口的浏览器。请安装 Chromium 或 Google Chrome，然后重新启动。',
  BROWSER_SILENT:
    '显示窗口的浏览器没有响应，请重新启动。\n\n如果仍然如此，可能是你所在单位禁止了浏览器的远程调试，请联系管理员。',
  BROWSER_ENDED: '显示窗口的浏览器刚启动就退出了。它给出的原因：\n\n{{reason}}',
}
