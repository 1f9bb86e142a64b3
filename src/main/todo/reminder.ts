/*
 * Decides, for a to-do about to be stored, whether its reminder is off, waiting or already shown,
 * from the to-do and its previous reminder.
 */
import type { HelpDoTodo } from '#shared/todo/records'
import type { HelpDoReminderState, HelpDoWriteState } from './rows'

export const INITIAL_REMINDER: HelpDoReminderState = { phase: 'disabled', lastShown: null }

/** Returns the state of the reminder for a to-do that is being stored. */
export function computeReminder(
  previous: HelpDoReminderState,
  { state, remind_at: at }: HelpDoTodo,
  write: HelpDoWriteState,
): HelpDoReminderState {
  const { lastShown } = previous
  if (write.phase === 'conflict' || state !== 'open' || at === null) return { phase: 'disabled', lastShown }
  // Keeps a delivery or a retry going when an edit leaves the time alone.
  if (previous.phase !== 'disabled' && previous.at === at) return previous
  return { phase: at === lastShown ? 'shown' : 'scheduled', at, lastShown }
}
