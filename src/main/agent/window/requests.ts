import { z } from 'zod'
import type { RequestHandlers } from '../../base/requests'
import { mainState } from '../../base/state'
import type { AgentWindowHost } from './agent-window'

export function agentWindowRequests(window: AgentWindowHost): RequestHandlers {
  return {
    agentWindowGetSnapshot: () => window.buildAgentWindowSnapshot(mainState.lastBroadcastedSnapshot),
    agentWindowSetPinned: (_page, isPinned) => window.setAgentWindowPinned(z.boolean().parse(isPinned)),
    agentWindowSetCollapsed: (_page, isCollapsed) =>
      window.setAgentWindowCollapsed(z.boolean().parse(isCollapsed)),
    agentWindowClose: () => window.closeAgentWindow(),
  }
}
