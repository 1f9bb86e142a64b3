import type { ReactNode } from 'react'
import { useIsWatched } from './useIsWatched'
import './DemoStage.css'

/** Demonstrations play on it while somebody watches; then they show how they end. */
export function DemoStage({ children }: { children: ReactNode }) {
  return (
    <div className="demo-stage" data-still={!useIsWatched() || undefined}>
      {children}
    </div>
  )
}
