import { useMemo } from 'react'
import { diffCharacters } from '#shared/text/diff-characters'
import './CorrectionDiff.css'

const ELEMENTS = { equal: 'span', delete: 'del', insert: 'ins' } as const

/** What a rewritten text changes in the old one. */
export function CorrectionDiff({ oldText, newText }: { oldText: string; newText: string }) {
  const segments = useMemo(() => diffCharacters(oldText, newText), [oldText, newText])
  return (
    <div className="correction-diff selectable">
      {segments.map(({ type, text }, index) => {
        const Element = ELEMENTS[type]
        // biome-ignore lint/suspicious/noArrayIndexKey: the segments of one text are drawn anew with it
        return <Element key={index}>{text}</Element>
      })}
    </div>
  )
}

/** The text so far, while it is being written. */
export function StreamedText({ text }: { text: string }) {
  return <div className="correction-diff correction-diff--streaming">{text}</div>
}
