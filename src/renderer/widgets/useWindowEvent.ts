import { useEffect, useEffectEvent } from 'react'

/** Hears an event of the window before any element of the page does, with the newest listener. */
export function useWindowEvent<Name extends keyof WindowEventMap>(
  name: Name,
  listener: (event: WindowEventMap[Name]) => void,
  isActive = true,
): void {
  const hear = useEffectEvent(listener)
  useEffect(() => {
    if (!isActive) return
    const handler = (event: WindowEventMap[Name]) => hear(event)
    window.addEventListener(name, handler, true)
    return () => window.removeEventListener(name, handler, true)
  }, [name, isActive])
}
