import type { KeyboardEventHandler, RefObject } from 'react'
import type { ReducerStore } from '../../base/useReducerStore'
import type { AuthRequests } from './auth-requests'
import type { AuthAction, AuthViewState } from './auth-state'

/** What every step of the sign-in screen works with. */
export interface AuthStepProps {
  state: AuthViewState
  send: ReducerStore<AuthViewState, AuthAction>['send']
  requests: AuthRequests
  emailRef: RefObject<HTMLInputElement | null>
}

/** Enter sends the step. While an input method composes, the key belongs to it. */
export function submitOnEnter(requests: AuthRequests): KeyboardEventHandler {
  return event => {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
    event.preventDefault()
    void requests.submit()
  }
}
