import type { Desktop } from '#desktop/contract'
import { apiBaseUrl } from '../backend/backend-client'
import type { Feature } from '../base/feature'
import { broadcastSessionSnapshot, startBroadcast } from '../base/host'
import { recentFailures } from '../base/recent-failures'
import { mainState } from '../base/state'
import { changelogUrl, fetchReleaseNote, fetchReleaseNoteIndex, isReleaseVersion } from './release-notes'
import { Updater } from './updater'
import { VersionPolicy } from './version-policy'

interface UpdatesOptions {
  desktop: Pick<Desktop, 'app' | 'outside' | 'updates'>
  readDeviceId: () => Promise<string>
  /**
   * Prepares the application for the restart into an update, and restarts it when the installation has
   * failed.
   */
  quit: {
    prepareUpdateInstall(): Promise<void>
    recoverFromFailedInstall(reason: string): Promise<void>
  }
}

/** Lets a dictation check, before it starts, whether this version may still be used. */
export interface SupportedVersions {
  waitForFirstCheck(): Promise<void>
  isUpdateRequired(): boolean
}

export function createUpdates({ desktop, readDeviceId, quit }: UpdatesOptions): {
  feature: Feature
  updater: Updater
  versions: SupportedVersions
} {
  const { app, outside, updates } = desktop
  const updater = new Updater({
    app,
    updates,
    fetchReleaseNote,
    changed() {
      // Send the updater's state only after the first snapshot, which contains it anyway.
      if (mainState.lastBroadcastedSnapshot) broadcastSessionSnapshot({ skipSideEffects: true })
    },
    prepareInstall: () => quit.prepareUpdateInstall(),
    recoverFromFailedInstall: reason => quit.recoverFromFailedInstall(reason),
  })
  const policy = new VersionPolicy({
    updater,
    version: app.version,
    readDeviceId,
    apiOrigin: apiBaseUrl(app.isPackaged),
  })

  return {
    updater,
    versions: {
      waitForFirstCheck: () => policy.waitForFirstCheck(),
      isUpdateRequired: () => updater.getState().updateRequired,
    },
    feature: {
      name: 'updates',
      live: () => ({ update: updater.getState() }),
      start() {
        void updater.start()
        if (app.isPackaged) policy.start()
      },
      woke: () => policy.woke(),
      stop() {
        policy.stop()
        updater.stop()
      },
      requests: {
        checkUpdate: () => policy.manualCheck(),
        downloadUpdate: () => updater.downloadUpdate(),
        installUpdate: () => updater.installAndRestart(),
        dismissUpdateNotice() {
          updater.dismiss()
          startBroadcast()
        },
        openChangelog: (_page, version = '') =>
          outside.openUrl(changelogUrl(isReleaseVersion(version) ? version : app.version)),
        getRecentFailures: recentFailures,
        getReleaseNote: (_page, version) => fetchReleaseNote(version, 10_000),
        getReleaseNoteIndex: () => fetchReleaseNoteIndex(),
      },
    },
  }
}
