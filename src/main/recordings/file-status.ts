import { stat } from 'node:fs/promises'

/** Number of files that are read at the same time. More would delay other file access in the main process. */
const RECORDING_SCAN_CONCURRENCY = 8

export interface FileStatus {
  path: string
  size: number
  /** Time of the last change, in milliseconds since 1970. */
  mtime: number
}

/** Size and time of all given paths that are regular files, in any order. */
export async function readFileStatuses(paths: string[]): Promise<FileStatus[]> {
  const found: FileStatus[] = []
  const remaining = paths.values()
  const readRemaining = async () => {
    for (const path of remaining) {
      const status = await stat(path).catch(() => null)
      if (status?.isFile()) found.push({ path, size: status.size, mtime: status.mtimeMs })
    }
  }
  await Promise.all(Array.from({ length: RECORDING_SCAN_CONCURRENCY }, readRemaining))
  return found
}
