import { readdir } from 'node:fs/promises'
import path from 'node:path'
import { singleFlight } from '../base/single-flight'
import { type FileStatus, readFileStatuses } from './file-status'
import { isRecordingFile, type RecordingFolders, recordingPaths, sessionIdFromFilename } from './files'

const RECORDING_INDEX_MAX_AGE_MS = 5 * 60 * 1000

export interface RecordingIndexEntry extends FileStatus {
  sessionId: string
  bucket: keyof RecordingFolders
}

/** Caches the list of all recordings outside the trash, to avoid a scan after every dictation. */
export class RecordingIndex {
  readonly #folders: RecordingFolders
  #entries = new Map<string, RecordingIndexEntry>()
  #scannedAt = Number.NEGATIVE_INFINITY
  readonly #changedSessions = new Set<string>()

  constructor(folders: RecordingFolders) {
    this.#folders = folders
  }

  /** Lists the recordings in the folders of the history and the notes. */
  readonly scan = singleFlight(async (): Promise<RecordingIndexEntry[]> => {
    const paths = await Promise.all(Object.values(this.#folders).map(listRecordings))
    const files = await readFileStatuses(paths.flat())
    this.#entries = new Map(files.map(file => [file.path, this.#entryOf(file)]))
    this.#scannedAt = performance.now()
    return [...this.#entries.values()]
  })

  /** Returns the current list. Reads only the files of changed sessions, unless the last scan is outdated. */
  async refresh(): Promise<RecordingIndexEntry[]> {
    if (performance.now() - this.#scannedAt >= RECORDING_INDEX_MAX_AGE_MS) await this.scan()
    const changed = [...this.#changedSessions].flatMap(sessionId => this.#pathsOf(sessionId))
    this.#changedSessions.clear()
    for (const file of changed) this.#entries.delete(file)
    for (const file of await readFileStatuses(changed)) this.#entries.set(file.path, this.#entryOf(file))
    return [...this.#entries.values()]
  }

  /** Makes the next `refresh` scan the folders again. */
  markOutdated(): void {
    this.#scannedAt = Number.NEGATIVE_INFINITY
  }

  /** Call this when files of a session were added, moved or deleted. The next `refresh` reads them again. */
  forget(sessionId: string): void {
    for (const file of this.#pathsOf(sessionId)) this.#entries.delete(file)
    this.#changedSessions.add(sessionId)
  }

  #pathsOf(sessionId: string): string[] {
    return Object.values(this.#folders).flatMap(folder => recordingPaths(folder, sessionId))
  }

  #entryOf(file: FileStatus): RecordingIndexEntry {
    const { dir, base } = path.parse(file.path)
    const bucket = dir === this.#folders.note ? 'note' : 'history'
    return { ...file, sessionId: sessionIdFromFilename(base), bucket }
  }
}

async function listRecordings(folder: string): Promise<string[]> {
  const names = await readdir(folder).catch(() => [])
  return names.filter(isRecordingFile).map(name => path.join(folder, name))
}

export function totalSize(files: Pick<FileStatus, 'size'>[]): number {
  return files.reduce((total, { size }) => total + size, 0)
}
