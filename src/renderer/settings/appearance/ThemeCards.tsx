import { RadioGroup } from 'radix-ui'
import type { ComponentProps, ReactNode } from 'react'
import { classNames } from '../../widgets/class-names'
import './ThemeCards.css'

interface ThemeCardsProps<Value extends string>
  extends Omit<ComponentProps<typeof RadioGroup.Root>, 'value'> {
  label: string
  value: Value
  cards: { value: Value; label: string; preview: ReactNode }[]
  /** Called on every click on a card, even if the card is already selected. */
  onChoose: (value: Value) => void
}

/** Selects one of a few themes, each shown as a card with a preview. */
export function ThemeCards<Value extends string>(props: ThemeCardsProps<Value>) {
  const { label, value, cards, onChoose, ...rest } = props
  return (
    <RadioGroup.Root className="theme-cards" aria-label={label} value={value} {...rest}>
      {cards.map(card => (
        <RadioGroup.Item
          key={card.value}
          value={card.value}
          className={classNames('theme-card', card.value === value && 'theme-card--active')}
          aria-label={card.label}
          onClick={() => onChoose(card.value)}
        >
          <span className="theme-card__preview" inert>
            {card.preview}
          </span>
          <span className="theme-card__footer">
            {card.label}
            <i className="theme-card__mark" />
          </span>
        </RadioGroup.Item>
      ))}
    </RadioGroup.Root>
  )
}
