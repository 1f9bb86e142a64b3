import { NuvVantuRuntimeError } from '../turn/turn'
import { AgentAuthError } from './agent-fetch'
import { errorMessageWithCause } from './provider-errors'

/**
 * Creates an error whose message begins with the error code, if any, for callers that pass on only the
 * message.
 */
export function modelFailure(message: string, code?: string): NuvVantuRuntimeError {
  return code
    ? new NuvVantuRuntimeError(`${code}: ${message}`, code)
    : new NuvVantuRuntimeError(message, 'provider_error')
}

/** Converts the error of a request to the back end to the kind of error with which a turn fails. */
export function asModelFailure(error: unknown): NuvVantuRuntimeError {
  if (error instanceof NuvVantuRuntimeError) return error
  if (error instanceof AgentAuthError) return modelFailure(error.message, error.code)
  return modelFailure(errorMessageWithCause(error), 'network_error')
}
