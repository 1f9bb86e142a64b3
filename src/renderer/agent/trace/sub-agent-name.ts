import type { Translate } from '#shared/i18n/translate'

const SUB_AGENT = '子 Agent'

/** Records number them in Chinese, whatever language their user reads. */
export function subAgentName({ agentName = SUB_AGENT }: { agentName?: string }, t: Translate): string {
  return agentName.replace(SUB_AGENT, t(SUB_AGENT))
}
