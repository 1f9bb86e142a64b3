import type { HelpDoCommand, HelpDoCommandResult, HelpDoSnapshot } from './records'

/** Requests of the to-do assistant. It is switched off, so no handler answers them. */
export interface TodoRequests {
  helpDoState(accountEmail: string): HelpDoSnapshot
  helpDoCommand(accountEmail: string, command: HelpDoCommand): HelpDoCommandResult
}
