import { Search } from 'lucide-react'
import type { ComponentProps, KeyboardEvent } from 'react'
import { classNames } from './class-names'
import './PageSidebar.css'

interface PageSidebarProps extends ComponentProps<'aside'> {
  kind?: string
  collapsed?: boolean
}

/** The panel beside a page, with the page's navigation or a list of items to open. */
export function PageSidebar({ kind = 'list', collapsed = false, className, ...rest }: PageSidebarProps) {
  return (
    <aside className={classNames('page-sidebar', className)} data-kind={kind} hidden={collapsed} {...rest} />
  )
}

export function PageSidebarHeader({ className, ...rest }: ComponentProps<'div'>) {
  return <div className={classNames('page-sidebar__header', className)} {...rest} />
}

interface PageSidebarControlsProps extends ComponentProps<'div'> {
  inline?: boolean
}

export function PageSidebarControls({ inline, className, ...rest }: PageSidebarControlsProps) {
  const names = classNames('page-sidebar__controls', inline && 'page-sidebar__controls--inline', className)
  return <div className={names} {...rest} />
}

export function PageSidebarSearch({ className, ...rest }: ComponentProps<'input'>) {
  return (
    <div className="page-sidebar__search">
      <Search size={15} aria-hidden />
      <input type="search" className={classNames('page-sidebar__search-input', className)} {...rest} />
    </div>
  )
}

export function PageSidebarList({ className, ...rest }: ComponentProps<'div'>) {
  return <div className={classNames('page-sidebar__list', className)} {...rest} />
}

interface PageSidebarCardProps extends ComponentProps<'div'> {
  active?: boolean
  /** True when a click selects the card, like a check box, instead of opening it. */
  selectable?: boolean
}

export function PageSidebarCard({
  active = false,
  selectable = false,
  onClick,
  onKeyDown,
  role = roleOfCard(Boolean(onClick), selectable),
  className,
  children,
  ...rest
}: PageSidebarCardProps) {
  // Enter and Space click the card only when the card itself has the focus, not a control inside it.
  const handleKey = (event: KeyboardEvent<HTMLDivElement>) => {
    onKeyDown?.(event)
    if (event.defaultPrevented || event.target !== event.currentTarget || !onClick) return
    if (event.key !== 'Enter' && event.key !== ' ') return
    event.preventDefault()
    event.currentTarget.click()
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a clickable card has a role
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: a selectable card has the role of a check box
    <div
      className={classNames('page-sidebar__card', className)}
      data-active={active}
      data-selectable={selectable || undefined}
      role={role}
      aria-checked={selectable ? active : undefined}
      aria-current={!selectable && active ? 'true' : undefined}
      tabIndex={onClick ? 0 : undefined}
      onClick={onClick}
      onKeyDown={handleKey}
      {...rest}
    >
      {selectable && <span className="checkbox" />}
      {children}
    </div>
  )
}

function roleOfCard(isClickable: boolean, selectable: boolean): string | undefined {
  if (!isClickable) return undefined
  return selectable ? 'checkbox' : 'button'
}
