import { type ComponentProps, use, useState } from 'react'
import { classNames } from './class-names'
import { ControlHint } from './control-hint'
import './form.css'

interface EntryFieldProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  /** The text shown while the user isn't editing. */
  value: string
  /** Called with the new text when the user presses Enter or leaves the field. */
  onEnter: (text: string) => void
}

/** A text field that reports only finished text, because half of a number is another number. */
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
