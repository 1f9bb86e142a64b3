import type { ComponentProps } from 'react'
import { PlainButton } from './Button'
import { classNames } from './class-names'
import './list-screen.css'

interface RowButtonProps extends ComponentProps<'button'> {
  /** Whether the row is ticked; undefined while a click opens it. */
  isSelected?: boolean
}

/** A row of a list: it opens what it tells of, or is a check box while the user picks several. */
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
