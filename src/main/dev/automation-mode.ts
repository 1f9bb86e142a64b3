import { REQUEST_CHANNELS } from '#shared/ipc/channels'
import type { RequestKey } from '#shared/ipc/contract'
import { isE2EMode } from '../base/automation'
import type { RequestHandlers } from '../base/requests'

/**
 * Makes requests of scripts fail outside the automation mode, where they would interfere with a real user,
 * runtime program or back end.
 */
export function onlyInAutomationMode<Handlers extends RequestHandlers>(handlers: Handlers): Handlers {
  if (isE2EMode) return handlers
  const refusals: RequestHandlers = {}
  for (const key of Object.keys(handlers) as RequestKey[]) {
    refusals[key] = () => {
      throw new Error(`${REQUEST_CHANNELS[key]} is only available in E2E mode`)
    }
  }
  return refusals as Handlers
}
