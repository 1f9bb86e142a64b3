import type { ReleaseNote, ReleaseNoteSummary } from './records'

export interface UpdateRequests {
  checkUpdate(): void
  downloadUpdate(): void
  installUpdate(): void
  dismissUpdateNotice(): void
  /** Opens the changelog of a version, by default of the running one. */
  openChangelog(version?: string): void
  /** The last lines of the log that report a failure, for a mail to the support. */
  getRecentFailures(): string[]
  getReleaseNote(version: string): ReleaseNote | null
  getReleaseNoteIndex(): ReleaseNoteSummary[] | null
}
