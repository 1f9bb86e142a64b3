import { inspect } from 'node:util'
import { describeFailure } from '#shared/errors/describe-failure'

/**
 * Describes an error for the log. Users send their log to others, so it gets codes and places in the code,
 * but no message, which could contain the user's text. Developers, who run with source maps, get the whole
 * error.
 */
export function failureText(error: unknown): string {
  return process.sourceMapsEnabled ? inspect(error) : describeFailure(error)
}
