import { existsSync } from 'node:fs'
import { copyFile } from 'node:fs/promises'
import path from 'node:path'
import type { Dialogs } from '#desktop/contract'
import { isDemoModeActive } from '../base/demo-state'
import { diskFailure } from '../base/disk-failure'
import { flushContent } from '../base/flush'
import { mt } from '../base/language'
import { mainState } from '../base/state'
import { recordingName } from './files'

interface ExportOptions {
  dialogs: Pick<Dialogs, 'open'>
  prefix: string
  pathOf: (sessionId: string) => string
  readOwners: () => Promise<{ sessionId: string; createdAt: string }[]>
}

/**
 * Copies recordings into a folder that the user picks, and names them by their time, if that is known. If one
 * can't be copied, the others still are, and then this throws: a user who believes that all were copied might
 * delete the originals.
 */
export async function exportRecordings(
  sessionIds: string[],
  { dialogs, prefix, pathOf, readOwners }: ExportOptions,
): Promise<{ exported: number }> {
  if (isDemoModeActive()) return { exported: 0 }
  const { canceled, filePaths } = await dialogs.open(
    { title: mt('选择导出目录'), folder: true, mayCreateFolder: true },
    mainState.mainWindow,
  )
  const [folder] = filePaths
  if (canceled || !folder) return { exported: 0 }

  const times = new Map((await readOwners()).map(({ sessionId, createdAt }) => [sessionId, createdAt]))
  let exported = 0
  let failure: unknown
  for (const sessionId of sessionIds) {
    const file = pathOf(sessionId)
    if (!existsSync(file)) continue
    const name = fileNameTime(times.get(sessionId)) ?? recordingName(sessionId)
    try {
      const copy = path.join(folder, prefix + name + path.extname(file))
      await copyFile(file, copy)
      await flushContent(copy)
      exported++
    } catch (error) {
      failure ??= error
    }
  }
  if (failure) throw diskFailure(failure) === 'full' ? new Error(mt('磁盘已满')) : failure
  return { exported }
}

function fileNameTime(createdAt = ''): string | null {
  const time = new Date(createdAt)
  return Number.isNaN(time.getTime()) ? null : time.toISOString().replace(/[:.]/g, '-')
}
