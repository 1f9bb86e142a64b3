import { type FocusEvent, type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react'

/**
 * Keyboard navigation in a list of rows, each an `<li>` with at least one button. The arrow keys, Home and
 * End move between the rows' first buttons. The Tab key stops only in one row, the one that had the focus
 * last. When the focused row is removed, its neighbour gets the focus.
 */
export function useRowNavigation<List extends HTMLElement = HTMLDivElement>() {
  const listRef = useRef<List>(null)
  const place = useRef(0)
  const tabStop = useRef<HTMLElement | null>(null)
  const focused = useRef<Element | null>(null)

  const readRows = () => [...(listRef.current?.querySelectorAll<HTMLElement>('li:has(button)') ?? [])]
  const buttonOf = (row: Element) => row.querySelector('button')!
  const mark = (rows: HTMLElement[], index: number) => {
    place.current = Math.max(0, Math.min(index, rows.length - 1))
    tabStop.current = rows[place.current] ?? null
    for (const row of rows) {
      const tabIndex = row === tabStop.current ? 0 : -1
      for (const control of row.querySelectorAll<HTMLElement>('button, input')) {
        if (control.tabIndex !== tabIndex) control.tabIndex = tabIndex
      }
    }
  }
  const focusRow = (index: number, options?: FocusOptions) => {
    const row = readRows()[index]
    if (row) buttonOf(row).focus(options)
    return Boolean(row)
  }

  useLayoutEffect(() => {
    const rows = readRows()
    const at = rows.indexOf(tabStop.current!)
    mark(rows, at < 0 ? place.current : at)
    const hasLostFocus = focused.current && !focused.current.isConnected
    if (!hasLostFocus) return
    focused.current = null
    if (document.activeElement === document.body) focusRow(place.current)
  })

  // Returns the same object in every render, so that memoised lists don't render again because of it.
  const [navigation] = useState({
    focusRow,
    focusCurrent: () => focusRow(place.current),
    listProps: {
      ref: listRef,
      // Lets the list take the focus: a dialog returns it here after removing the row that opened it.
      tabIndex: -1,
      onFocus({ target, currentTarget }: FocusEvent) {
        // A click beside the rows or a closed dialog focuses the list: pass the focus on to the current row,
        // without scrolling.
        if (target === currentTarget) return void focusRow(place.current, { preventScroll: true })
        focused.current = target
        const rows = readRows()
        mark(
          rows,
          rows.findIndex(row => row.contains(target)),
        )
      },
      onBlur({ target }: FocusEvent) {
        if (target.isConnected) focused.current = null
      },
      onKeyDown(event: KeyboardEvent) {
        // Leaves the keys to a text field, where they move the cursor.
        if ((event.target as Element).matches('input:not([type=checkbox])')) return
        const rows = readRows()
        const at = rows.findIndex(row => row.contains(event.target as Node))
        const next = { ArrowDown: at + 1, ArrowUp: at - 1, Home: 0, End: rows.length - 1 }[event.key]
        if (at < 0 || next === undefined || event.ctrlKey || event.metaKey || event.altKey) return
        if (focusRow(next)) event.preventDefault()
      },
    },
  })
  return navigation
}
