// The browser that shows the windows can end by itself. What was under way is put away, and the application starts anew.
import { readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { z } from 'zod'
import type { Application, Dialogs, WindowsLoss } from '#desktop/contract'
import { mt } from '../base/language'
import { mainLog } from '../base/log'
import { isAppQuitting, markAppQuitting } from '../base/quitting'
import type { QuitSequence } from './quit'

const MOST_NEW_STARTS = 3
const WITHIN_MS = 10 * 60_000

interface Services {
  app: Pick<Application, 'folder' | 'relaunch' | 'quit'>
  dialogs: Pick<Dialogs, 'error'>
  quit: Pick<QuitSequence, 'quitCleanup'>
}

export async function startAnewWithoutWindows(
  { app, dialogs, quit }: Services,
  { reason, isDisplayGone }: WindowsLoss,
): Promise<void> {
  // A quit that is under way needs none.
  if (isAppQuitting()) return
  mainLog(`[nuv] all windows are lost: ${reason}`, 'error')
  markAppQuitting('windows-lost')
  try {
    await quit.quitCleanup('windows-lost')
    if (isDisplayGone) return
    if (mayStartAnew(app.folder('user-data'))) app.relaunch()
    else await dialogs.error(mt('Nuvra 无法启动'), mt('显示窗口的浏览器多次意外退出。'))
  } finally {
    app.quit(1)
  }
}

/** Remembers the times on disk, since each start is a process of its own. */
function mayStartAnew(userDataFolder: string): boolean {
  const file = path.join(userDataFolder, 'lost-windows.json')
  const recent = readTimes(file).filter(time => Date.now() - time < WITHIN_MS)
  if (recent.length >= MOST_NEW_STARTS) return false
  writeFileSync(file, JSON.stringify([...recent, Date.now()]))
  return true
}

function readTimes(file: string): number[] {
  try {
    return z.array(z.number()).parse(JSON.parse(readFileSync(file, 'utf8')))
  } catch {
    return []
  }
}
