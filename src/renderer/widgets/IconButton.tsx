import type { ComponentProps } from 'react'
import { PlainButton } from './Button'
import { classNames } from './class-names'
import { Tooltip, type TooltipProps } from './Tooltip'
import './IconButton.css'

interface IconButtonProps extends ComponentProps<'button'>, Pick<TooltipProps, 'shortcut' | 'side'> {
  /** The button's name, shown in its tooltip and spoken by screen readers. */
  label: string
  /** For a button that switches something on and off: whether it is on. */
  isPressed?: boolean
}

export function IconButton({ label, isPressed, shortcut, side, className, ...rest }: IconButtonProps) {
  return (
    <Tooltip content={label} shortcut={shortcut} side={side}>
      <PlainButton
        className={classNames('icon-button', className)}
        aria-label={label}
        aria-pressed={isPressed}
        {...rest}
      />
    </Tooltip>
  )
}
