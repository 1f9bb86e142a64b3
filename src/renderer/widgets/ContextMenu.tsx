/*
 * Draws an open menu in a portal on the floating layer, with at most one submenu beside it. The
 * caller owns the main menu's state, where `null` means closed; only the submenu is kept here.
 * Both lists report what the user does, and the handlers open or drop the submenu or run an item.
 * The menu borrows the focus, and gives it back before Tab moves on or an item that closes the
 * menu runs.
 */
import { useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { useFloatingLayer } from './floating-layer'
import { headsFor } from './heads-for'
import { hasSubmenu, MenuList } from './MenuList'
import { placeMenuBeside } from './menu-placement'
import { useBorrowedFocus } from './useBorrowedFocus'
import type { ContextMenuItem, ContextMenuState } from './useContextMenu'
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

interface Submenu extends Pick<ContextMenuState, 'items' | 'place'> {
  /** The `place` function of the parent menu. It identifies that menu, since each one has its own. */
  parent: ContextMenuState['place']
  item: ContextMenuItem
  /**
   * The row in the parent menu that gets the focus back when the user leaves the submenu.
   */
  row: HTMLElement
  /**
   * Set when the user enters the row, and absent when the pointer merely rests on it.
   */
  focus?: 'first'
}

function OpenMenu({ state, onClose }: { state: ContextMenuState; onClose: () => void }) {
  const { opener } = state
  const menus = useRef<HTMLDivElement>(null)
  const [latest, setSubmenu] = useState<Submenu | null>(null)
  // Hides the submenu when another menu has replaced its parent.
  const submenu = latest?.parent === state.place ? latest : null
  const giveFocusBack = useBorrowedFocus()

  useEffect(() => {
    // The opener is rendered elsewhere, so its attribute is set directly. The cleanup removes it
    // again, also when another opener takes over.
    if (opener) opener.ariaExpanded = 'true'
    return () => {
      if (opener) opener.ariaExpanded = null
    }
  }, [opener])

  useDismissal(true, [menus, { current: opener ?? null }], {
    // The right button (2) doesn't close the menu here, as its press may bring up another menu
    // that replaces this one.
    onPressOutside: ({ button }) => button !== 2 && onClose(),
    onEscape() {
      // Escape closes one level at a time. The row gets the focus before the submenu goes, because
      // removing a focused element would lose the focus.
      if (!submenu) return onClose()
      submenu.row.focus()
      setSubmenu(null)
    },
  })
  useWindowEvent('scroll', ({ target }) => {
    const scrolled = target as Node
    // A button's menu closes when the button scrolls, any other menu on all scrolling but its own.
    const moves = opener ? scrolled.contains(opener) : !menus.current!.contains(scrolled)
    if (moves) onClose()
  })
  useWindowEvent('keydown', ({ key }) => {
    if (key !== 'Tab') return
    // Gives the focus back first: the Tab key then moves on from the element that had it before the menu.
    giveFocusBack()
    onClose()
  })

  const openSubmenu = (row: HTMLElement, item: ContextMenuItem, focus?: 'first') => {
    // Pointing at the open item again changes nothing. Entering it still goes on, to move the
    // focus into a submenu that the pointer has already opened.
    const isShown = item === submenu?.item && !focus
    if (isShown || !hasSubmenu(item)) return
    // Measures the row once, at opening.
    const place = placeMenuBeside.bind(null, row.getBoundingClientRect())
    setSubmenu({ parent: state.place, item, row, focus, items: item.children, place })
  }
  const run = ({ onClick, staysOpen }: ContextMenuItem) => {
    if (staysOpen) return onClick?.()
    // Comes before the action, so that an action that moves the focus itself, for example into a
    // dialog, has the last word.
    giveFocusBack()
    onClick?.()
    onClose()
  }

  // `isPassing` measures the last child, which is the submenu only while one is shown, so it
  // checks `submenu` first. In the main menu, choosing an item that has a submenu doesn't run it;
  // in the submenu, an item without `onClick` does nothing and leaves the menu open.
  return (
    <div ref={menus}>
      <MenuList
        {...state}
        label={opener?.ariaLabel ?? opener?.textContent}
        focus="list"
        openItem={submenu?.item}
        onFocus={row => row !== submenu?.row && setSubmenu(null)}
        onPoint={openSubmenu}
        isPassing={event =>
          submenu !== null && headsFor(event, menus.current!.lastElementChild!.getBoundingClientRect())
        }
        onEnter={(row, item) => openSubmenu(row, item, 'first')}
        onChoose={item => hasSubmenu(item) || run(item)}
      />
      {submenu && (
        <MenuList
          {...submenu}
          label={submenu.item.label}
          onLeave={() => submenu.row.focus()}
          onChoose={item => item.onClick && run(item)}
        />
      )}
    </div>
  )
}
