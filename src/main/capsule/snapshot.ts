import type { Page } from '#desktop/contract'
import { EVENT_CHANNELS } from '#shared/ipc/channels'
import { PORTION, stampSnapshotRevision } from '#shared/snapshot/envelope'
import type { AppSnapshot, CapsuleWindowSnapshot } from '#shared/snapshot/records'
import { currentDemoRevision } from '../base/demo-state'
import { buildSnapshot } from '../base/host'
import { encodeSnapshotFor, sendEncodedSnapshot } from '../base/snapshot-encoders'
import { mainState } from '../base/state'
import type { CapsuleWindowHost } from './window-host'

/** Sends the capsule's page the part of each snapshot that it shows. */
export class CapsuleSnapshots {
  readonly #host: Pick<CapsuleWindowHost, 'isCapsuleParkedHidden' | 'transitions'>
  /** True once the page knows that the capsule is closed: it needs no snapshot until the capsule opens. */
  #isAtRest = false

  constructor(host: Pick<CapsuleWindowHost, 'isCapsuleParkedHidden' | 'transitions'>) {
    this.#host = host
  }

  buildCapsuleSnapshot({ notes, uiLocale, settings }: AppSnapshot): CapsuleWindowSnapshot {
    return {
      uiLocale,
      notes,
      capsule: mainState.capsuleSnapshot,
      parked: this.#host.isCapsuleParkedHidden(),
      capsuleTransitionId: this.#host.transitions.current?.transitionId ?? null,
      debugShowCapsuleTargetWarning: settings.debugShowCapsuleTargetWarning,
      themePreference: settings.theme,
    }
  }

  sendCapsuleSnapshot(app: AppSnapshot): void {
    const snapshot = this.buildCapsuleSnapshot(app)
    if (snapshot.parked && this.#isAtRest) return
    this.#isAtRest = snapshot.parked
    sendEncodedSnapshot(mainState.capsuleWindow, EVENT_CHANNELS.capsuleSnapshot, snapshot)
  }

  /**
   * Answers the capsule's page when it asks for a snapshot. `held` is the revision that the page has, 0 for
   * none. Without `held`, the answer continues the last snapshot that was sent: a page that loads more of a
   * long list will have received it.
   */
  async loadCapsuleSnapshot(page: Page, held?: number) {
    const last = mainState.lastBroadcastedSnapshot
    const isCurrent = last?.demoMode.revision === currentDemoRevision()
    const snapshot = this.buildCapsuleSnapshot(last && isCurrent ? last : await buildSnapshot())
    const options = { held, portion: PORTION.asked }
    return encodeSnapshotFor(page, EVENT_CHANNELS.capsuleSnapshot, stampSnapshotRevision(snapshot), options)
  }
}
