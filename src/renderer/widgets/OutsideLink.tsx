import type { ReactNode } from 'react'
import { PlainButton } from './Button'

/** Opens a page in the user's browser. An `<a>` would make Chromium show its address in the window. */
export function OutsideLink({ url, children }: { url: string; children: ReactNode }) {
  return (
    <PlainButton role="link" onClick={() => window.open(url)}>
      {children}
    </PlainButton>
  )
}
