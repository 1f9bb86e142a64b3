// Collaborators of the dictation that do nothing, for tests.
import type { PhoneMicrophone } from '../../base/phone-microphone'
import type { VersionGate, WarmSessions } from '../collaborators'

/** No speech session is prepared in advance. Each dictation requests one when it starts. */
export const withoutWarmSessions: WarmSessions = {
  dictationStarted() {},
  resolveWarmAudioDevice: async ({ preferredDeviceId }) => preferredDeviceId || 'default',
  async awaitWarmPreconnect() {},
  claimPrewarmedSession: () => null,
  channelSession: () => null,
  renewChannelSession() {},
  armWarmRebuildDeadline() {},
  dictationEnded() {},
  channelReady() {},
  channelUnavailable() {},
  channelRejected() {},
  rewarmAfterSocketClose() {},
  runtimeCrashed() {},
}

export const withoutPhoneMicrophone: PhoneMicrophone = {
  resolveDictationSource: () => ({ kind: 'local' }),
  deviceKind: () => 'phone',
  bindSession() {},
  consumeEarlyCancel: () => false,
  noteSessionCancelled() {},
  reportSessionOutcome() {},
}

export const withoutUpdates: VersionGate = {
  async waitForFirstCheck() {},
  isUpdateRequired: () => false,
}
