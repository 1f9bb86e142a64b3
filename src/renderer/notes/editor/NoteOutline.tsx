import type { Editor } from '@tiptap/core'
import { useEditorState } from '@tiptap/react'
import { type CSSProperties, type FocusEvent, useEffect, useEffectEvent, useRef, useState } from 'react'
import { PlainButton } from '../../widgets/Button'
import { useDismissal } from '../../widgets/useDismissal'
import { currentHeading, type NoteHeading, outlineWindow, readHeadings } from './headings'
import { showHeading } from './show-heading'
import './NoteOutline.css'

interface NoteOutlineProps {
  editor: Editor | null
  /** The element in which the text scrolls. */
  scrollContainer: HTMLElement | null
}

/** The headings of a note: shows under which one the user is reading, and leads to the others. */
export function NoteOutline({ editor, scrollContainer }: NoteOutlineProps) {
  if (!editor || !scrollContainer) return null
  return <Outline editor={editor} scrollContainer={scrollContainer} />
}

const OUTLINE_CLOSE_DELAY_MS = 150

function Outline({ editor, scrollContainer }: { editor: Editor; scrollContainer: HTMLElement }) {
  const headings = useHeadings(editor)
  const [scrolledTo, setCurrent] = useCurrentHeading(editor, scrollContainer)
  const [isOpen, setOpen] = useState(false)
  const closing = useRef<ReturnType<typeof setTimeout>>(undefined)
  const outline = useRef<HTMLElement>(null)
  useEffect(() => () => clearTimeout(closing.current), [])
  useDismissal(isOpen, [outline], {
    onPressOutside: () => setOpen(false),
    onEscape() {
      setOpen(false)
      editor.commands.focus(null, { scrollIntoView: false })
    },
  })
  if (headings.length < 2) return null

  const current = scrolledTo < headings.length ? scrolledTo : 0
  const { start, end } = outlineWindow(headings.length, current)
  const enter = () => {
    clearTimeout(closing.current)
    setOpen(true)
  }
  const leave = () => {
    closing.current = setTimeout(() => setOpen(false), OUTLINE_CLOSE_DELAY_MS)
  }
  /** Closes the list when the keyboard focus leaves it, unless the pointer is still over it. */
  const leaveWithFocus = ({ currentTarget, relatedTarget }: FocusEvent) => {
    if (!currentTarget.contains(relatedTarget) && !currentTarget.matches(':hover')) setOpen(false)
  }
  const goTo = (index: number) => {
    // Reads the heading's position only when the user goes there, since typing above the heading moves it.
    const { pos } = readHeadings(editor.state.doc)[index]!
    editor
      .chain()
      .setTextSelection(pos + 1)
      .focus(null, { scrollIntoView: false })
      .run()
    showHeading(editor.view, pos)
    setCurrent(index)
  }

  return (
    <nav
      ref={outline}
      className="note-outline"
      aria-label="Outline"
      onPointerEnter={enter}
      onPointerLeave={leave}
      onBlur={leaveWithFocus}
    >
      <PlainButton
        className="note-outline__lines"
        aria-label="Outline"
        aria-expanded={isOpen}
        onClick={enter}
      >
        {headings.slice(start, end).map(({ level }, index) => (
          <span
            // biome-ignore lint/suspicious/noArrayIndexKey: a line is identified by its position
            key={start + index}
            data-level={level}
            data-current={start + index === current || undefined}
          />
        ))}
      </PlainButton>
      {isOpen && (
        <ol className="floating-panel note-outline__list">
          {headings.map(({ level, text }, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: headings may have the same text
            <li key={index} style={{ '--level': level } as CSSProperties}>
              <PlainButton
                title={text}
                aria-current={index === current || undefined}
                onClick={() => goTo(index)}
              >
                {text}
              </PlainButton>
            </li>
          ))}
        </ol>
      )}
    </nav>
  )
}

/**
 * The headings of the text. Their positions are left out: they change with each key, and the outline would
 * render again.
 */
function useHeadings(editor: Editor): Omit<NoteHeading, 'pos'>[] {
  const [cache] = useState(() => ({ doc: editor.state.doc, headings: shownHeadings(editor) }))
  return useEditorState({
    editor,
    selector() {
      if (cache.doc !== editor.state.doc) {
        cache.doc = editor.state.doc
        cache.headings = shownHeadings(editor)
      }
      return cache.headings
    },
  })
}

const shownHeadings = ({ state }: Editor) =>
  readHeadings(state.doc).map(({ level, text }) => ({ level, text }))

function useCurrentHeading(editor: Editor, scrollContainer: HTMLElement) {
  const [current, setCurrent] = useState(0)
  const measure = useEffectEvent(() => {
    if (editor.isDestroyed) return
    const tops = readHeadings(editor.state.doc).map(({ pos }) => topOf(editor, scrollContainer, pos))
    setCurrent(currentHeading(tops))
  })
  useEffect(() => {
    let frame = requestAnimationFrame(() => measure())
    const follow = () => {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(() => measure())
    }
    scrollContainer.addEventListener('scroll', follow, { passive: true })
    return () => {
      cancelAnimationFrame(frame)
      scrollContainer.removeEventListener('scroll', follow)
    }
  }, [scrollContainer])
  return [current, setCurrent] as const
}

function topOf({ view }: Editor, scrollContainer: HTMLElement, pos: number): number {
  const heading = view.nodeDOM(pos) as HTMLElement
  return heading.getBoundingClientRect().top - scrollContainer.getBoundingClientRect().top
}
