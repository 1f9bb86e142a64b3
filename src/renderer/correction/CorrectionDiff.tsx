import { useMemo } from 'react'
import { diffCharacters } from '#shared/text/diff-characters'
import './CorrectionDiff.css'

const ELEMENTS = { equal: 'span', delete: 'del', insert: 'ins' } as const

/** Shows how a rewritten text differs from the old one. */
export function CorrectionDiff({ oldText, newText }: { oldText: string; newText: string }) {
  const segments = useMemo(() => diffCharacters(oldText, newText), [oldText, newText])
  return (
    <div className="correction-diff selectable">
      {segments.map(({ type, text }, index) => {
        const Element = ELEMENTS[type]
        // biome-ignore lint/suspicious/noArrayIndexKey: segments have no id, and all change with the text
        return <Element key={index}>{text}</Element>
      })}
    </div>
  )
}

/** Shows the part of a rewritten text that has arrived so far. */
export function StreamedText({ text }: { text: string }) {
  return <div className="correction-diff correction-diff--streaming">{text}</div>
}
