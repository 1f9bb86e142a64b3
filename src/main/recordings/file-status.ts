import { stat } from 'node:fs/promises'

/** More at once would hold up everybody else who reads files. */
const RECORDING_SCAN_CONCURRENCY = 8

export interface FileStatus {
  path: string
  size: number
  /** In milliseconds. */
  mtime: number
}

/** The regular files among these, in any order. */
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
