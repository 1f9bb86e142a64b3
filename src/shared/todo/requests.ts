import type { HelpDoCommand, HelpDoCommandResult, HelpDoSnapshot } from './records'

/** The to-do assistant is switched off: no handler answers these. */
export interface TodoRequests {
  helpDoState(accountEmail: string): HelpDoSnapshot
  helpDoCommand(accountEmail: string, command: HelpDoCommand): HelpDoCommandResult
}
