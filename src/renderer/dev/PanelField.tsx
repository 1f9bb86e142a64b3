import { type ComponentProps, use } from 'react'
import { classNames } from '../widgets/class-names'
import { ControlHint } from '../widgets/control-hint'
import '../widgets/form.css'

interface PanelFieldProps extends Omit<ComponentProps<'input'>, 'onChange'> {
  value: string
  onChange: (text: string) => void
}

/** Tells each change at once, also of half a number: the panel says what is wrong with it. */
export function PanelField({ onChange, type, ...rest }: PanelFieldProps) {
  const isNumber = type === 'number'
  return (
    <input
      type={type}
      className={classNames('setting-input', isNumber && 'setting-input--sm')}
      aria-describedby={use(ControlHint)}
      onChange={event => onChange(event.target.value)}
      // The wheel scrolls the page: it doesn't turn the number that was typed last.
      onWheel={isNumber ? event => event.currentTarget.blur() : undefined}
      {...rest}
    />
  )
}
