import { Check } from 'lucide-react'
import { DropdownMenu } from 'radix-ui'
import { type ReactElement, type ReactNode, useRef } from 'react'
import { useIsViewShown } from '../../base/view-state'
import { classNames } from '../../widgets/class-names'
import { Tooltip } from '../../widgets/Tooltip'
import type { ContextMenuItem } from '../../widgets/useContextMenu'
import '../../widgets/ContextMenu.css'
import './NoteToolbarMenu.css'

export interface NoteToolbarMenuItem
  extends Pick<ContextMenuItem, 'label' | 'icon' | 'danger' | 'disabled' | 'onClick'> {
  /** For what tells in the menu itself that it is done. */
  staysOpen?: boolean
}

interface NoteToolbarMenuProps {
  /** The button that opens it. */
  trigger: ReactElement
  side?: 'top' | 'bottom'
  align?: 'start' | 'end'
  /** What stands above the items, such as a `MenuChoice`. */
  leading?: ReactNode
  items?: (NoteToolbarMenuItem | false)[]
  /** What it only tells, such as `MenuFacts`. */
  trailing?: ReactNode
}

export function NoteToolbarMenu(props: NoteToolbarMenuProps) {
  const { trigger, side = 'bottom', align = 'end', leading, items = [], trailing } = props
  const isShown = useIsViewShown()
  const opener = useRef<HTMLButtonElement>(null)
  const shownItems = items.filter(item => item !== false)
  return (
    // With another view in front an open menu is gone.
    <DropdownMenu.Root key={String(isShown)} modal={false}>
      <DropdownMenu.Trigger ref={opener} asChild>
        {trigger}
      </DropdownMenu.Trigger>
      <DropdownMenu.Portal>
        <DropdownMenu.Content
          className="context-menu note-menu"
          side={side}
          align={align}
          sideOffset={6}
          collisionPadding={8}
          loop
          // Whoever took the focus meanwhile keeps it.
          onCloseAutoFocus={event => document.activeElement !== document.body && event.preventDefault()}
        >
          {leading}
          {leading && shownItems.length > 0 && <MenuRule />}
          {shownItems.map(item => (
            <DropdownMenu.Item
              key={item.label}
              className={classNames('context-menu__item', item.danger && 'context-menu__item--danger')}
              disabled={item.disabled}
              onSelect={event => {
                if (item.staysOpen) event.preventDefault()
                // A dialog that the item opens gives the focus back to where it was.
                else opener.current?.focus()
                item.onClick?.()
              }}
            >
              {item.icon && <span className="context-menu__icon">{item.icon}</span>}
              <span className="context-menu__label">{item.label}</span>
            </DropdownMenu.Item>
          ))}
          {trailing && (
            <>
              <MenuRule />
              {trailing}
            </>
          )}
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu.Root>
  )
}

const MenuRule = () => <DropdownMenu.Separator className="context-menu__rule" />

interface MenuChoiceProps<Value extends string> {
  label: string
  options: { value: Value; label: string; icon: ReactNode }[]
  value: Value
  onChoose: (value: Value) => void
  /** Why none can be chosen now. */
  refusal?: string | false
}

/** A few options, one of which holds. */
export function MenuChoice<Value extends string>(props: MenuChoiceProps<Value>) {
  const { label, options, value, onChoose, refusal } = props
  const group = (
    <DropdownMenu.RadioGroup
      aria-label={label}
      value={value}
      onValueChange={chosen => onChoose(chosen as Value)}
    >
      {options.map(option => (
        <DropdownMenu.RadioItem
          key={option.value}
          className="context-menu__item"
          value={option.value}
          disabled={Boolean(refusal)}
        >
          <span className="context-menu__icon">{option.icon}</span>
          <span className="context-menu__label">{option.label}</span>
          <DropdownMenu.ItemIndicator>
            <Check size={14} aria-hidden />
          </DropdownMenu.ItemIndicator>
        </DropdownMenu.RadioItem>
      ))}
    </DropdownMenu.RadioGroup>
  )
  return refusal ? (
    <Tooltip content={refusal} side="left">
      {group}
    </Tooltip>
  ) : (
    group
  )
}

export function MenuFacts({ facts }: { facts: { label: string; value: string }[] }) {
  return (
    <dl className="note-menu__facts">
      {facts.map(({ label, value }) => (
        <div key={label}>
          <dt>{label}</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
  )
}
