import { inspect } from 'node:util'
import { describeFailure } from '#shared/errors/describe-failure'

/** For a program's own output, which ends up in the log of what users run. Developers, who have maps, read all of it. */
export function failureText(error: unknown): string {
  return process.sourceMapsEnabled ? inspect(error) : describeFailure(error)
}
