import type { ReactNode } from 'react'
import { useDemoPlays } from './useDemoPlays'
import './DemoStage.css'

/** A frame for animated demonstrations. While the user isn't watching, it shows a still picture of them. */
export function DemoStage({ children }: { children: ReactNode }) {
  return (
    <div className="demo-stage" data-still={!useDemoPlays() || undefined}>
      {children}
    </div>
  )
}
