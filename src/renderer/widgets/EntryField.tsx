import { type ComponentProps, use, useState } from 'react'
import { classNames } from './class-names'
import { ControlHint } from './control-hint'
import './form.css'

interface EntryFieldProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  /** Is shown whenever the user is not writing. */
  value: string
  /** Gets what was written, once the user presses Enter or leaves the field. */
  onEnter: (text: string) => void
}

/** A text that means nothing until it is whole: half of a number is another number. */
export function EntryField({ value, onEnter, className, ...rest }: EntryFieldProps) {
  const [written, setWritten] = useState<string | null>(null)
  const enter = () => {
    setWritten(null)
    if (written !== null) onEnter(written)
  }
  return (
    <input
      className={classNames('setting-input', className)}
      aria-describedby={use(ControlHint)}
      value={written ?? value}
      onChange={event => setWritten(event.target.value)}
      onBlur={enter}
      onKeyDown={event => {
        if (event.key === 'Enter' && !event.nativeEvent.isComposing) enter()
      }}
      {...rest}
    />
  )
}
