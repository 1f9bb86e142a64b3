import type { Translate } from '#shared/i18n/translate'

const SUB_AGENT = '子 Agent'

/** Translates the name of a sub-agent, such as "子 Agent 2". Records contain it in Chinese. */
export function subAgentName({ agentName = SUB_AGENT }: { agentName?: string }, t: Translate): string {
  return agentName.replace(SUB_AGENT, t(SUB_AGENT))
}
