// What a dictation is told of features that this application doesn't have.
import type { HandOff } from './collaborators'

export const withoutHandOff: HandOff = {
  async doDealerStop() {},
  async doAgentStop() {},
}
