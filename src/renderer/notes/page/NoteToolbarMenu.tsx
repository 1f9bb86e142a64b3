import { Slot } from 'radix-ui'
import type { ReactElement } from 'react'
import { ContextMenu } from '../../widgets/ContextMenu'
import { type ContextMenuEntry, useContextMenu } from '../../widgets/useContextMenu'

interface NoteToolbarMenuProps {
  /** The button that opens it. */
  trigger: ReactElement
  /** Of the button, where the menu begins or ends. */
  edge?: 'left' | 'right'
  items: (ContextMenuEntry | false)[]
}

/** A button and its menu, which also shows what changes while it is open. */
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
