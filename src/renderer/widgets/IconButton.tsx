import type { ComponentProps } from 'react'
import { PlainButton } from './Button'
import { classNames } from './class-names'
import { Tooltip, type TooltipProps } from './Tooltip'
import './IconButton.css'

interface IconButtonProps extends ComponentProps<'button'>, Pick<TooltipProps, 'shortcut' | 'side'> {
  /** Its name, for those who point at it or hear it. */
  label: string
  /** Whether what it switches is on; left out where it only does something. */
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
