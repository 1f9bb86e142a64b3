import { type ComponentProps, use } from 'react'
import { classNames } from '../widgets/class-names'
import { ControlHint } from '../widgets/control-hint'
import '../widgets/form.css'

interface PanelFieldProps extends Omit<ComponentProps<'input'>, 'onChange'> {
  value: string
  onChange: (text: string) => void
}

/** A field that reports every keystroke, even for incomplete numbers: the sections check the text. */
export function PanelField({ onChange, type, ...rest }: PanelFieldProps) {
  const isNumber = type === 'number'
  return (
    <input
      type={type}
      className={classNames('setting-input', isNumber && 'setting-input--sm')}
      aria-describedby={use(ControlHint)}
      onChange={event => onChange(event.target.value)}
      // The mouse wheel would change the number: without the focus, the field lets the page scroll instead.
      onWheel={isNumber ? event => event.currentTarget.blur() : undefined}
      {...rest}
    />
  )
}
