import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react'

/** Stands below the rows that are drawn, and tells when the user has scrolled to it. */
export function ListEnd({ onReached, children }: { onReached: () => void; children: ReactNode }) {
  const element = useRef<HTMLParagraphElement>(null)
  const reach = useEffectEvent(onReached)
  // Anew at each drawing: on a tall screen it may still be in sight after more rows have come.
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
