/*
 * Draws a section with an optional header above a card that holds the children. The header appears
 * as soon as a title, a description or an action is given, and the card is drawn even when it has
 * no children.
 */
import type { ReactNode } from 'react'
import { classNames } from './class-names'
import './form.css'
import './SettingsGroup.css'

interface SettingsGroupProps {
  title?: ReactNode
  description?: ReactNode
  /** A control at the end of the header. */
  action?: ReactNode
  /**
   * Goes on the outer section, while `cardClassName` goes on the card inside it and doesn't reach
   * the header.
   */
  className?: string
  cardClassName?: string
  children?: ReactNode
}

/** A card of settings. Its header is optional. */
export function SettingsGroup({
  title,
  description,
  action,
  className,
  cardClassName,
  children,
}: SettingsGroupProps) {
  return (
    <section className={classNames('settings-group', className)}>
      {(title || description || action) && (
        <header
          className={classNames(
            'settings-group__header',
            Boolean(action) && 'settings-group__header--with-action',
          )}
        >
          <div className="settings-group__heading">
            {title && <h3>{title}</h3>}
            {description && <p>{description}</p>}
          </div>
          {action}
        </header>
      )}
      <div className={classNames('settings-group__card', cardClassName)}>{children}</div>
    </section>
  )
}
