import { type MouseEvent, useCallback, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { useWindowEvent } from '../widgets/useWindowEvent'

/** A hand that only clicks moves less. */
const MIN_PULL = 8

/** What a pull from the point of the press is meant to do: sideways it takes the note out, else it scrolls the list. */
export function pullMeaning(dx: number, dy: number): 'drag' | 'scroll' | null {
  const [across, down] = [Math.abs(dx), Math.abs(dy)]
  if (across > MIN_PULL && across >= down) return 'drag'
  return down > MIN_PULL && down > across ? 'scroll' : null
}

interface Press {
  noteId: string
  x: number
  y: number
}

/** A picture is on the screen when the next one begins. */
const nextPicture = () => new Promise(resolve => requestAnimationFrame(() => requestAnimationFrame(resolve)))

/** `drag` settles when the gesture is over. */
export function useNoteDrag(drag: (noteId: string) => Promise<void>) {
  const press = useRef<Press | null>(null)
  const hasDragged = useRef(false)
  const [draggedId, setDraggedId] = useState<string | null>(null)

  useWindowEvent('mousemove', ({ clientX, clientY }) => {
    if (!press.current) return
    const { noteId, x, y } = press.current
    const meaning = pullMeaning(clientX - x, clientY - y)
    if (meaning) press.current = null
    if (meaning !== 'drag') return
    hasDragged.current = true
    // The page may stand still until the gesture is over: what marks the note must be on the screen before.
    flushSync(() => setDraggedId(noteId))
    void nextPicture()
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
  /** The click that comes when the button goes up after a drag is none. */
  const isClick = useCallback(() => !hasDragged.current, [])
  return { draggedId, pressNote, isClick }
}
