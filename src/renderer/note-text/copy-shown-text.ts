import type { ClipboardEvent } from 'react'
import { htmlToText } from '#shared/text/html-to-text'

/** Copies a selection from rendered text with the bullets and numbers that the browser leaves out. */
export function copyShownText(event: ClipboardEvent): void {
  const selection = getSelection()
  if (!selection?.rangeCount) return
  const copied = copyOf(selection.getRangeAt(0))
  if (!copied.querySelector('li')) return
  event.clipboardData.setData('text/html', copied.innerHTML)
  event.clipboardData.setData('text/plain', htmlToText(copied.outerHTML))
  event.preventDefault()
}

function copyOf(range: Range): HTMLElement {
  const copied = document.createElement('div')
  const list = range.commonAncestorContainer
  // A selection within one list lacks the list element, and so the kind of the list: add it.
  const isInList = list instanceof HTMLOListElement || list instanceof HTMLUListElement
  const place = isInList ? copied.appendChild(list.cloneNode() as Element) : copied
  place.append(range.cloneContents())
  for (const button of copied.querySelectorAll('button')) button.remove()

  // When only the end of a numbered list is copied, its items keep their numbers.
  const copiedLists = copied.querySelectorAll('ol')
  listsAround(range).forEach(({ start, index }, depth) => {
    const copiedList = copiedLists[depth]
    if (copiedList) copiedList.start = start + index
  })
  return copied
}

/** The copied numbered lists that contain the start of the selection, the outermost first. */
function listsAround({ startContainer, commonAncestorContainer: whole }: Range) {
  const lists: { start: number; index: number }[] = []
  for (let node: Node | null = startContainer; node && node !== whole; node = node.parentNode) {
    const list = node.parentNode
    if (list instanceof HTMLOListElement) {
      lists.unshift({ start: list.start, index: [...list.children].indexOf(node as Element) })
    }
  }
  return lists
}
