import type { ReactNode } from 'react'
import { classNames } from '../widgets/class-names'
import './Keycap.css'

interface KeycapProps {
  glyph?: ReactNode
  word: string
}

/** A key of the keyboard, as large as the hand knows it. */
export function Keycap({ glyph, word }: KeycapProps) {
  return (
    <kbd className={classNames('keycap', word === 'Space' && 'keycap--wide')}>
      {glyph && <span>{glyph}</span>}
      {word}
    </kbd>
  )
}
