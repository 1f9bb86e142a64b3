/*
 * Renders one choice of a Radix radio group as an icon, a title and a hint. It keeps no state: the
 * surrounding radio group learns of a choice through the item's `value`, so the item must be
 * rendered inside a `RadioGroup.Root`.
 */
import type { LucideIcon } from 'lucide-react'
import { RadioGroup } from 'radix-ui'
import type { AgentModelSource } from '#shared/settings/vocabulary'

interface ModelSourceOptionProps {
  source: AgentModelSource
  icon: LucideIcon
  title: string
  description: string
}

/** An option for the source of the agent's language model. */
export function ModelSourceOption({ source, icon: Icon, title, description }: ModelSourceOptionProps) {
  return (
    <RadioGroup.Item value={source} className="model-source">
      <Icon size={20} aria-hidden />
      <span className="setting-row__info">
        <span className="setting-row__label">{title}</span>
        <span className="setting-row__hint">{description}</span>
      </span>
    </RadioGroup.Item>
  )
}
