import { type MouseEvent, useCallback, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { useWindowEvent } from '../widgets/useWindowEvent'

/** The pointer has to move more than this many pixels for a drag. Less is a click. */
const DRAG_THRESHOLD_PX = 8

/**
 * What the user wants after pressing on a note and moving the pointer: a sideways movement drags the note out
 * of the capsule, an upward or downward one scrolls the list.
 */
export function gestureOf(dx: number, dy: number): 'drag' | 'scroll' | null {
  const [across, down] = [Math.abs(dx), Math.abs(dy)]
  if (across > DRAG_THRESHOLD_PX && across >= down) return 'drag'
  return down > DRAG_THRESHOLD_PX && down > across ? 'scroll' : null
}

interface Press {
  noteId: string
  x: number
  y: number
}

/** Resolves when the next frame is on the screen. That is certain only when the frame after it begins. */
const nextFrameShown = () =>
  new Promise(resolve => requestAnimationFrame(() => requestAnimationFrame(resolve)))

/** Lets the user drag notes out of the capsule. `drag` has to resolve when the drag is over. */
export function useNoteDrag(drag: (noteId: string) => Promise<void>) {
  const press = useRef<Press | null>(null)
  const hasDragged = useRef(false)
  const [draggedId, setDraggedId] = useState<string | null>(null)

  useWindowEvent('mousemove', ({ clientX, clientY }) => {
    if (!press.current) return
    const { noteId, x, y } = press.current
    const meaning = gestureOf(clientX - x, clientY - y)
    if (meaning) press.current = null
    if (meaning !== 'drag') return
    hasDragged.current = true
    // The page may not render during the drag, so the note is marked as dragged before it starts.
    flushSync(() => setDraggedId(noteId))
    void nextFrameShown()
      .then(() => drag(noteId))
      .finally(() => setDraggedId(null))
  })
  useWindowEvent('mouseup', () => {
    press.current = null
  })

  const pressNote = useCallback((noteId: string, { button, clientX, clientY }: MouseEvent) => {
    hasDragged.current = false
    if (button === 0) press.current = { noteId, x: clientX, y: clientY }
  }, [])
  /** False for the click event that the browser sends when a drag ends. */
  const isClick = useCallback(() => !hasDragged.current, [])
  return { draggedId, pressNote, isClick }
}
