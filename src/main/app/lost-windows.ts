// The browser that shows the windows can end by itself. What was under way is put away, and the application starts anew.
import { readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { z } from 'zod'
import type { Application, WindowsLoss } from '#desktop/contract'
import { mainLog } from '../base/log'
import { isAppQuitting, markAppQuitting } from '../base/quitting'
import { mainState } from '../base/state'
import type { Messenger } from './messenger'
import type { QuitSequence } from './quit'

const MOST_NEW_STARTS = 3
const WITHIN_MS = 10 * 60_000
/** Whoever starts the application later wants to see it. */
const NEXT_START_MS = 60_000

const lossesSchema = z.object({ times: z.array(z.number()), wasClosed: z.boolean() })
type Losses = z.infer<typeof lossesSchema>

interface Services {
  app: Pick<Application, 'folder' | 'relaunch' | 'quit'>
  messenger: Pick<Messenger, 'tell'>
  quit: Pick<QuitSequence, 'quitCleanup'>
}

export async function startAnewWithoutWindows(
  { app, messenger, quit }: Services,
  { reason, isDisplayGone }: WindowsLoss,
): Promise<void> {
  // A quit that is under way needs none.
  if (isAppQuitting()) return
  mainLog(`[nuv] all windows are lost: ${reason}`, 'error')
  markAppQuitting('windows-lost')
  const wasClosed = isMainWindowClosed()
  try {
    await quit.quitCleanup('windows-lost')
    if (isDisplayGone) return
    if (mayStartAnew(app.folder('user-data'), wasClosed)) app.relaunch()
    else await messenger.tell('Nuvra 无法启动', '显示窗口的浏览器多次意外退出。')
  } finally {
    app.quit(1)
  }
}

/** By its user: one that was not there yet is still awaited. */
function isMainWindowClosed(): boolean {
  const { mainWindow, mainReadyToShow, lastBroadcastedSnapshot } = mainState
  if (!mainWindow || !mainReadyToShow || !lastBroadcastedSnapshot) return false
  return !mainWindow.isVisible() || mainWindow.isMinimized()
}

/** Whoever had closed the main window before it was lost is busy elsewhere: the new start leaves it closed. */
export function startsOutOfSight(userDataFolder: string): boolean {
  const { times, wasClosed } = readLosses(userDataFolder)
  return wasClosed && Date.now() - Math.max(...times) < NEXT_START_MS
}

/** Remembers the times on disk, since each start is a process of its own. */
function mayStartAnew(userDataFolder: string, wasClosed: boolean): boolean {
  const recent = readLosses(userDataFolder).times.filter(time => Date.now() - time < WITHIN_MS)
  if (recent.length >= MOST_NEW_STARTS) return false
  const losses: Losses = { times: [...recent, Date.now()], wasClosed }
  writeFileSync(fileIn(userDataFolder), JSON.stringify(losses))
  return true
}

const fileIn = (userDataFolder: string) => path.join(userDataFolder, 'lost-windows.json')

function readLosses(userDataFolder: string): Losses {
  try {
    return lossesSchema.parse(JSON.parse(readFileSync(fileIn(userDataFolder), 'utf8')))
  } catch {
    return { times: [], wasClosed: false }
  }
}
