/** What the user is asked to confirm, and whether it is being done. */
export type ConfirmState<Action> = { phase: 'closed' } | { phase: 'open' | 'submitting'; action: Action }

export type ConfirmStep<Action> =
  | { type: 'confirm.open'; action: Action }
  | { type: 'confirm.cancel' }
  | { type: 'confirm.submit' }
  | { type: 'confirm.finish' }

export const NOTHING_TO_CONFIRM = { phase: 'closed' } as const

/** A step that changes nothing gives back the same state. */
export function changeConfirm<Action>(
  confirm: ConfirmState<Action>,
  step: ConfirmStep<Action>,
): ConfirmState<Action> {
  switch (step.type) {
    case 'confirm.open':
      return confirm.phase === 'submitting' ? confirm : { phase: 'open', action: step.action }
    case 'confirm.cancel':
      return confirm.phase === 'open' ? NOTHING_TO_CONFIRM : confirm
    case 'confirm.submit':
      return confirm.phase === 'open' ? { ...confirm, phase: 'submitting' } : confirm
    case 'confirm.finish':
      return confirm.phase === 'closed' ? confirm : NOTHING_TO_CONFIRM
  }
}
