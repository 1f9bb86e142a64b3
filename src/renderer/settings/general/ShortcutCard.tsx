import type { ReactNode } from 'react'
import { type IllustrationKind, ShortcutIllustration } from './ShortcutIllustration'
import './ShortcutCard.css'

interface ShortcutCardProps {
  kind: IllustrationKind
  label: string
  /** The card's settings: one or more `HotkeySetting`s. */
  children: ReactNode
}

export function ShortcutCard({ kind, label, children }: ShortcutCardProps) {
  return (
    <section className="shortcut-card">
      <div className="shortcut-card__stage">
        <ShortcutIllustration kind={kind} />
      </div>
      <h4>{label}</h4>
      <div className="shortcut-card__keys">{children}</div>
    </section>
  )
}
