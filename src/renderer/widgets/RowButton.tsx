import type { ComponentProps } from 'react'
import { PlainButton } from './Button'
import { classNames } from './class-names'
import './list-screen.css'

interface RowButtonProps extends ComponentProps<'button'> {
  /** Whether the row is selected. `undefined` while the user isn't selecting: then a click opens the row. */
  isSelected?: boolean
}

/** A row of a list. A click opens it, or selects it like a check box while the user is selecting rows. */
export function RowButton({ isSelected, className, children, ...rest }: RowButtonProps) {
  const isSelecting = isSelected !== undefined
  const role = isSelecting ? { role: 'checkbox', 'aria-checked': isSelected } : {}
  return (
    <PlainButton className={classNames('list-row__open', className)} {...rest} {...role}>
      {isSelecting && <span className="checkbox" />}
      {children}
    </PlainButton>
  )
}
