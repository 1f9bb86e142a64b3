// The members of a snapshot that come from memory and not from the stores. They are read anew for every
// snapshot.

import type { DictationSession, RetryablePolish } from '#shared/dictation/records'
import type { ResolvedUiLanguage } from '#shared/i18n/translate'
import { phoneMicStateSchema } from '#shared/phone-mic/records'
import { type AppSnapshot, EMPTY_RUNTIME_STATUS } from '#shared/snapshot/records'
import { updateInfoSchema } from '#shared/updates/records'
import type { RetryablePolishRecord } from '../../base/dictation-records'
import type { Feature, LiveMembers } from '../../base/feature'
import { localizeRuntimeStatus } from '../../base/language'
import { withPendingHudSession } from '../../base/session-view'
import { mainState } from '../../base/state'

const WITHOUT_FEATURES: LiveMembers = {
  runtime: EMPTY_RUNTIME_STATUS,
  update: updateInfoSchema.parse({}),
  phoneMic: phoneMicStateSchema.parse({}),
  speechModels: null,
}

export function withLiveMembers(
  snapshot: Omit<AppSnapshot, keyof ReturnType<typeof liveMembers>>,
  features: Feature[],
): AppSnapshot {
  const live = liveMembers(features, snapshot.uiLocale.resolved, snapshot.demoMode.active)
  return withPendingHudSession({ ...snapshot, ...live }, mainState.pendingHudSession)
}

function liveMembers(features: Feature[], language: ResolvedUiLanguage, isDemo: boolean) {
  const ofFeatures: LiveMembers = Object.assign({}, WITHOUT_FEATURES, ...features.map(one => one.live?.()))
  return {
    ...ofFeatures,
    runtime: localizeRuntimeStatus(ofFeatures.runtime, language),
    activeSession: mainState.activeSession && shownSession(mainState.activeSession),
    target: mainState.activeTarget,
    // Results of the user's own dictations aren't shown in demo mode.
    lastResult: isDemo ? null : mainState.lastResult,
    retryablePolish: isDemo ? null : retryablePolishSummary(mainState.retryablePolish),
    partialText: mainState.activePartialText,
    partialRawText: mainState.activePartialRawText,
    hudNotice: mainState.hudNotice,
    sessionRejected: mainState.sessionRejected,
    capsule: mainState.capsuleSnapshot,
    dealer: mainState.dealerState,
    warmSession: {
      warmState: mainState.warmState,
      warmPhase: mainState.warmPhase,
      warmExpiresAt: mainState.warmExpiresAt,
      lastWarmError: mainState.lastWarmError,
    },
  }
}

/**
 * Removes the selected text from a session. It can be as long as a book, no page shows it, and snapshots are
 * sent many times a second.
 */
function shownSession({ selectedText: _, ...session }: DictationSession): DictationSession {
  return session
}

export function retryablePolishSummary(record: RetryablePolishRecord | null): RetryablePolish | null {
  return record && { sessionId: record.sessionId, expiresAt: record.expiresAt }
}
