import type { ReactNode } from 'react'
import { PlainButton } from './Button'

/** Opens a page in the user's browser. A common link would make a box with its address pop up in the window. */
export function OutsideLink({ url, children }: { url: string; children: ReactNode }) {
  return (
    <PlainButton role="link" onClick={() => window.open(url)}>
      {children}
    </PlainButton>
  )
}
