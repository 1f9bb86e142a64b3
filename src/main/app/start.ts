import type { Desktop } from '#desktop/contract'
import { installDesktop } from '../base/desktop'
import { devLog } from '../base/dev-log'
import { diskFailure } from '../base/disk-failure'
import { mt } from '../base/language'
import { mainLog } from '../base/log'
import { isAppQuitting, markAppQuitting } from '../base/quitting'
import { installSafeConsole } from '../base/safe-console'
import { compose } from './application'
import { bootstrap } from './bootstrap'

/** The application's own process, from its first line to its windows. */
export async function startApplication(desktop: Desktop): Promise<void> {
  const { app } = desktop
  installDesktop(desktop)
  installSafeConsole({ silence: app.isPackaged })
  // Much is begun here that nobody waits for: a failure of it is no reason to end a dictation.
  process.on('unhandledRejection', reason =>
    mainLog(`[nuv] unhandled rejection: ${describe(reason)}`, 'error'),
  )
  app.onQuitRequested(() => markAppQuitting('early-before-quit'))
  try {
    await bootstrap(compose(desktop))
  } catch (error) {
    // A quit takes the windows from under a start that is still loading them.
    if (isAppQuitting()) return
    mainLog(`[nuv] bootstrap failed: ${describe(error)}`, 'error')
    devLog('bootstrap failed', error)
    await desktop.dialogs.error(mt('Nuvra 无法启动'), explain(error, app.folder('user-data')))
    app.quit(1)
  }
}

function explain(error: unknown, folder: string): string {
  const failure = diskFailure(error)
  if (failure === 'full') return mt('磁盘已满。请腾出一些空间，然后重新启动。\n\n{{folder}}', { folder })
  if (failure === 'protected') return mt('Nuvra 无法写入它的数据文件夹。\n\n{{folder}}', { folder })
  return error instanceof Error ? error.message : String(error)
}

const describe = (error: unknown) => (error instanceof Error ? error.stack : String(error))
