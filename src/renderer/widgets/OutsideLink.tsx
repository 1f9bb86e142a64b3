import type { ReactNode } from 'react'
import { PlainButton } from './Button'

/**
 * A link that opens a page in the user's browser. It is a button, because Chromium shows the address of an
 * `<a>` in a corner of the window.
 */
export function OutsideLink({ url, children }: { url: string; children: ReactNode }) {
  return (
    <PlainButton role="link" onClick={() => window.open(url)}>
      {children}
    </PlainButton>
  )
}
