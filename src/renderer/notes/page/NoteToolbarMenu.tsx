import { Slot } from 'radix-ui'
import type { ReactElement } from 'react'
import { ContextMenu } from '../../widgets/ContextMenu'
import { type ContextMenuEntry, useContextMenu } from '../../widgets/useContextMenu'

interface NoteToolbarMenuProps {
  /** The button that opens the menu. */
  trigger: ReactElement
  /** Edge of the button with which the menu is aligned. */
  edge?: 'left' | 'right'
  items: (ContextMenuEntry | false)[]
}

/** A button with a menu. When the items change, an open menu shows that. */
export function NoteToolbarMenu({ trigger, edge = 'right', items }: NoteToolbarMenuProps) {
  const menu = useContextMenu()
  const open = edge === 'left' ? menu.openBelow : menu.openAtRight
  const shownItems = items.filter(item => item !== false)
  return (
    <>
      <Slot.Root aria-haspopup="menu" onClick={({ currentTarget }) => open(currentTarget, shownItems)}>
        {trigger}
      </Slot.Root>
      <ContextMenu state={menu.state && { ...menu.state, items: shownItems }} onClose={menu.close} />
    </>
  )
}
