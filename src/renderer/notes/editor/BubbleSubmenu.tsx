import { useId, useRef, useState } from 'react'
import { ContextMenuList } from '../../widgets/ContextMenuList'
import type { ContextMenuItem } from '../../widgets/useContextMenu'
import { useDismissal } from '../../widgets/useDismissal'
import { useWindowEvent } from '../../widgets/useWindowEvent'

interface BubbleSubmenuProps {
  label: string
  items: ContextMenuItem[]
  onClose: () => void
}

/** Hangs below its button. The focus stays in the text, where its commands act. */
export function BubbleSubmenu({ label, items, onClose }: BubbleSubmenuProps) {
  const id = useId()
  const [focused, setFocused] = useState(-1)
  const list = useRef<HTMLDivElement>(null)
  const choose = (item: ContextMenuItem) => {
    item.onClick?.()
    onClose()
  }
  useWindowEvent('keydown', event => {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (step) setFocused(Math.min(Math.max(focused + step, 0), items.length - 1))
    else if (event.key === 'Enter' && focused >= 0) choose(items[focused]!)
    else return
    event.preventDefault()
    event.stopPropagation()
  })
  useDismissal(true, [list], {
    // Its button closes it by itself.
    onPressOutside: ({ target }) => (target as Element).closest('[aria-expanded=true]') ?? onClose(),
    onEscape: onClose,
  })
  return (
    <ContextMenuList
      listRef={list}
      id={id}
      label={label}
      items={items}
      focused={focused}
      onPoint={setFocused}
      onLeave={() => setFocused(-1)}
      onChoose={choose}
    />
  )
}
