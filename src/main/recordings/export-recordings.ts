import { copyFile } from 'node:fs/promises'
import path from 'node:path'
import type { Dialogs } from '#desktop/contract'
import { isDemoModeActive } from '../base/demo-state'
import { mt } from '../base/language'
import { mainState } from '../base/state'
import { recordingName } from './files'

interface ExportOptions {
  dialogs: Pick<Dialogs, 'open'>
  prefix: string
  pathOf: (sessionId: string) => string
  readOwners: () => Promise<{ sessionId: string; createdAt: string }[]>
}

/** Copies the recordings of these sessions into a folder that the user picks, named by their time. */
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
  for (const sessionId of sessionIds) {
    const file = pathOf(sessionId)
    const name = fileNameTime(times.get(sessionId)) ?? recordingName(sessionId)
    const copied = copyFile(file, path.join(folder, prefix + name + path.extname(file)))
    exported += await copied.then(
      () => 1,
      () => 0,
    )
  }
  return { exported }
}

function fileNameTime(createdAt = ''): string | null {
  const time = new Date(createdAt)
  return Number.isNaN(time.getTime()) ? null : time.toISOString().replace(/[:.]/g, '-')
}
