import { type FocusEvent, type KeyboardEvent, useLayoutEffect, useRef } from 'react'

/**
 * Up and down in a list of rows, each an `<li>` that begins with its button. The Tab key stops once in the list, at
 * the row that had the focus last. When that row goes while it has the focus, its neighbour gets it.
 */
export function useRowNavigation<List extends HTMLElement = HTMLDivElement>() {
  const listRef = useRef<List>(null)
  const place = useRef(0)
  const focused = useRef<Element | null>(null)

  const readRows = () => [...(listRef.current?.querySelectorAll('li:has(button)') ?? [])]
  const buttonOf = (row: Element) => row.querySelector('button')!
  const mark = (rows: Element[], index: number) => {
    place.current = Math.max(0, Math.min(index, rows.length - 1))
    for (const [at, row] of rows.entries()) {
      for (const button of row.querySelectorAll('button')) button.tabIndex = at === place.current ? 0 : -1
    }
  }
  const focusRow = (index: number) => {
    const row = readRows()[index]
    if (row) buttonOf(row).focus()
    return Boolean(row)
  }

  useLayoutEffect(() => {
    const rows = readRows()
    const current = rows.findIndex(row => buttonOf(row).tabIndex === 0)
    mark(rows, current < 0 ? place.current : current)
    const hasLostFocus = focused.current && !focused.current.isConnected
    if (!hasLostFocus) return
    focused.current = null
    if (document.activeElement === document.body) focusRow(place.current)
  })

  return {
    focusRow,
    focusCurrent: () => focusRow(place.current),
    listProps: {
      ref: listRef,
      // For the focus of a dialog that has removed the row from which it was opened.
      tabIndex: -1,
      onFocus({ target, currentTarget }: FocusEvent) {
        if (target === currentTarget) return void focusRow(place.current)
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
        const rows = readRows()
        const at = rows.findIndex(row => row.contains(event.target as Node))
        const next = { ArrowDown: at + 1, ArrowUp: at - 1, Home: 0, End: rows.length - 1 }[event.key]
        if (at < 0 || next === undefined || event.ctrlKey || event.metaKey || event.altKey) return
        if (focusRow(next)) event.preventDefault()
      },
    },
  }
}
