import type { WarmSessions } from '../collaborators'

/** Every dictation gets a speech session of its own, when it starts. */
export const withoutWarmSessions: WarmSessions = {
  dictationStarted() {},
  warmScopeFor: () => null,
  resolveWarmAudioDevice: async ({ preferredDeviceId }) => preferredDeviceId || 'default',
  async awaitWarmPreconnect() {},
  claimPrewarmedSession: () => null,
  channelSession: () => null,
  renewChannelSession() {},
  armWarmRebuildDeadline() {},
  clearWarmRebuildDeadline() {},
  async triggerWarmRefresh() {},
  dictationEnded() {},
  channelReady() {},
  channelUnavailable() {},
  channelRejected() {},
  rewarmAfterSocketClose() {},
  runtimeCrashed() {},
}
