import type { ReactNode } from 'react'
import { classNames } from '../widgets/class-names'
import './Keycap.css'

interface KeycapProps {
  glyph?: ReactNode
  word: string
}

/** The picture of a large key. */
export function Keycap({ glyph, word }: KeycapProps) {
  return (
    <kbd className={classNames('keycap', word === 'Space' && 'keycap--wide')}>
      {glyph && <span>{glyph}</span>}
      {word}
    </kbd>
  )
}
