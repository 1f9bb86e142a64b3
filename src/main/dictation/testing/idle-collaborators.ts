// Surroundings that leave a dictation to itself.
import type { PhoneMicrophone } from '../../base/phone-microphone'
import type { VersionGate, WarmSessions } from '../collaborators'

/** Every dictation gets a speech session of its own, when it starts. */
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
