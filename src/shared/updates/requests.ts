import type { ReleaseNote, ReleaseNoteSummary } from './records'

export interface UpdateRequests {
  checkUpdate(): void
  downloadUpdate(): void
  installUpdate(): void
  dismissUpdateNotice(): void
  /** Without a version: that of the running application. */
  openChangelog(version?: string): void
  /** Lines of the log, for a mail to the support. */
  getRecentFailures(): string[]
  getReleaseNote(version: string): ReleaseNote | null
  getReleaseNoteIndex(): ReleaseNoteSummary[] | null
}
