import { type ComponentProps, useId, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { ContextMenuList, commandsOf, hasSubmenu, itemId } from './ContextMenuList'
import { type Point, placeMenu, placeMenuOfButton, placeSubmenu, type Size } from './context-menu-placement'
import { useFloatingLayer } from './floating-layer'
import { useBorrowedFocus } from './useBorrowedFocus'
import type { ContextMenuEntry, ContextMenuItem, ContextMenuState } from './useContextMenu'
import { useDismissal } from './useDismissal'
import { useWindowEvent } from './useWindowEvent'

interface ContextMenuProps {
  state: ContextMenuState | null
  onClose: () => void
}

export function ContextMenu({ state, onClose }: ContextMenuProps) {
  const layer = useFloatingLayer()
  return state && createPortal(<OpenMenu state={state} onClose={onClose} />, layer)
}

/** The focused places count the commands of their list; -1 is none. */
interface Focus {
  item: number
  submenu: { items: ContextMenuEntry[]; anchor: DOMRect; item: number } | null
}

const NO_FOCUS: Focus = { item: -1, submenu: null }

function OpenMenu({ state, onClose }: { state: ContextMenuState; onClose: () => void }) {
  const [shownState, setShownState] = useState(state)
  const [focus, setFocus] = useState(NO_FOCUS)
  if (shownState !== state) {
    setShownState(state)
    setFocus(NO_FOCUS)
  }
  const { submenu } = focus
  const menuRef = useRef<HTMLDivElement>(null)
  const submenuRef = useRef<HTMLDivElement>(null)
  const menuId = useId()
  const submenuId = `${menuId}-submenu`
  const giveFocusBack = useBorrowedFocus(menuRef)

  useLayoutEffect(() => {
    const { x, y, opener, alignsRight } = state
    place(menuRef.current!, size =>
      opener && alignsRight
        ? placeMenuOfButton(opener.getBoundingClientRect(), size, windowSize())
        : placeMenu({ left: x, top: y }, size, windowSize()),
    )
  }, [state])

  const run = (item: ContextMenuItem) => {
    giveFocusBack()
    item.onClick?.()
    onClose()
  }
  const focusItem = (index: number, row: Element, itemOfSubmenu = -1) => {
    const { children } = commandsOf(state.items)[index]!
    const opened = children?.length
      ? { items: children, anchor: row.getBoundingClientRect(), item: itemOfSubmenu }
      : null
    setFocus({ item: index, submenu: opened })
  }
  const pointAt = (index: number, row: Element) => {
    const isShown = index === focus.item && (submenu || !hasSubmenu(commandsOf(state.items)[index]!))
    if (!isShown) focusItem(index, row)
  }
  const focusInSubmenu = (item: number) => {
    if (submenu && submenu.item !== item) setFocus({ ...focus, submenu: { ...submenu, item } })
  }

  useDismissal(true, [menuRef, submenuRef, { current: state.opener ?? null }], {
    onPressOutside: ({ button }) => button !== 2 && onClose(),
    onEscape: () => (submenu ? setFocus({ ...focus, submenu: null }) : onClose()),
  })
  useWindowEvent('scroll', ({ target }) => {
    // A menu that is longer than the window scrolls by itself.
    if (target !== menuRef.current && target !== submenuRef.current) onClose()
  })
  useWindowEvent('keydown', event => {
    const inner = submenu && submenu.item >= 0 ? submenu : null
    const commands = commandsOf(inner ? inner.items : state.items)
    const index = inner ? inner.item : focus.item
    const item = commands[index]
    const moveTo = (next: number) => (inner ? focusInSubmenu(next) : setFocus({ item: next, submenu: null }))

    if (event.key === 'Tab') {
      // The key moves on from there.
      giveFocusBack()
      onClose()
    }
    if (commands.length === 0) return
    if (event.key === 'ArrowDown') moveTo(Math.min(index + 1, commands.length - 1))
    else if (event.key === 'ArrowUp') moveTo(Math.max(index - 1, 0))
    else if (event.key === 'ArrowLeft') focusInSubmenu(-1)
    else if (event.key === 'ArrowRight') {
      if (!inner && item) focusItem(index, document.getElementById(itemId(menuId, index))!, 0)
    } else if (event.key === 'Enter') {
      if (item?.onClick && !item.disabled && (inner || !hasSubmenu(item))) run(item)
    } else return
    event.preventDefault()
    event.stopPropagation()
  })

  return (
    <>
      <ContextMenuList
        listRef={menuRef}
        id={menuId}
        label={state.opener?.ariaLabel ?? state.opener?.textContent}
        items={state.items}
        focused={focus.item}
        activeId={submenu && submenu.item >= 0 ? itemId(submenuId, submenu.item) : undefined}
        onPoint={pointAt}
        onChoose={item => {
          if (!item.disabled && !hasSubmenu(item)) run(item)
        }}
      />
      {submenu && (
        <ContextSubmenu
          anchor={submenu.anchor}
          listRef={submenuRef}
          id={submenuId}
          items={submenu.items}
          focused={submenu.item}
          onPoint={focusInSubmenu}
          onLeave={() => focusInSubmenu(-1)}
          onChoose={item => {
            if (!item.disabled && item.onClick) run(item)
          }}
        />
      )}
    </>
  )
}

interface ContextSubmenuProps extends ComponentProps<typeof ContextMenuList> {
  /** The edges of the item that it belongs to. */
  anchor: DOMRect
}

function ContextSubmenu({ anchor, ...list }: ContextSubmenuProps) {
  const { listRef } = list
  useLayoutEffect(() => {
    place(listRef.current!, size => placeSubmenu(anchor, size, windowSize()))
  }, [listRef, anchor])
  return <ContextMenuList {...list} isSubmenu />
}

/** Before the first paint, as soon as the menu can be measured. */
function place(menu: HTMLElement, choose: (size: Size) => Point): void {
  const { left, top } = choose({ width: menu.offsetWidth, height: menu.offsetHeight })
  menu.style.translate = `${left}px ${top}px`
}

const windowSize = (): Size => ({ width: window.innerWidth, height: window.innerHeight })
