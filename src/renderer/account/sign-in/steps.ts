import type { KeyboardEventHandler, RefObject } from 'react'
import type { ReducerStore } from '../../base/useReducerStore'
import type { AuthRequests } from './auth-requests'
import type { AuthAction, AuthViewState } from './auth-state'

/** Props of every step of the sign-in screen. */
export interface AuthStepProps {
  state: AuthViewState
  send: ReducerStore<AuthViewState, AuthAction>['send']
  requests: AuthRequests
  emailRef: RefObject<HTMLInputElement | null>
}

/** Submits the inputs of a sign-in step on Enter, except while an input method is composing text. */
export function submitOnEnter(requests: AuthRequests): KeyboardEventHandler {
  return event => {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
    event.preventDefault()
    void requests.submit()
  }
}
