import { isDemoModeActive } from '../base/demo-state'
import { mt } from '../base/language'
import type { RequestHandlers } from '../base/requests'

type Handler = (...args: unknown[]) => unknown

/**
 * Refuses these requests in demo mode. The agent keeps its data outside the database and the settings, so
 * there are no samples to show instead.
 */
export function onlyInOwnWorkspace(handlers: RequestHandlers): RequestHandlers {
  const guarded = Object.entries(handlers).map(([key, handler]) => [
    key,
    (...args: unknown[]) => {
      if (isDemoModeActive()) throw new Error(mt('演示模式下不可用'))
      return (handler as Handler)(...args)
    },
  ])
  return Object.fromEntries(guarded)
}
