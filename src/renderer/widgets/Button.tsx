/*
 * Builds the buttons in two layers: one changes only the default `type`, the other adds classes
 * for the look and a description from context.
 */
import { type ComponentProps, use } from 'react'
import { classNames } from './class-names'
import { ControlHint } from './control-hint'
import './Button.css'

/** A `<button>` that doesn't submit the form around it, unless its `type` says so. */
export function PlainButton({ type = 'button', ...rest }: ComponentProps<'button'>) {
  return <button type={type} {...rest} />
}

interface ButtonProps extends ComponentProps<'button'> {
  variant?: 'primary' | 'secondary' | 'ghost' | 'danger'
  size?: 'xs' | 'sm' | 'md' | 'lg'
}

export function Button({ variant = 'secondary', size = 'md', className, ...rest }: ButtonProps) {
  const sizeName = size !== 'md' && `btn--${size}`
  const names = classNames('btn', `btn--${variant}`, sizeName, className)
  // `rest` comes last, so a caller's own `aria-describedby` replaces the one from `ControlHint`.
  return <PlainButton className={names} aria-describedby={use(ControlHint)} {...rest} />
}
