import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react'

/** The element below the rows rendered so far. Calls `onReached` when the user has scrolled to it. */
export function ListEnd({ onReached, children }: { onReached: () => void; children: ReactNode }) {
  const element = useRef<HTMLParagraphElement>(null)
  const reach = useEffectEvent(onReached)
  // Looks for the list's end after every render: on a tall screen it may still be visible below new rows.
  useEffect(() => {
    const observer = new IntersectionObserver(
      entries => {
        if (entries.at(-1)!.isIntersecting) reach()
      },
      { threshold: 0.1 },
    )
    observer.observe(element.current!)
    return () => observer.disconnect()
  })
  return (
    <p ref={element} className="list-screen__end">
      {children}
    </p>
  )
}
