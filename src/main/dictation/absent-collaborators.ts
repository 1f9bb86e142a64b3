// What a dictation is told of features that this application doesn't have.
import type { HandOff, PhoneMicrophone, VersionGate } from './collaborators'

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

export const withoutHandOff: HandOff = {
  async doDealerStop() {},
  async doAgentStop() {},
}
