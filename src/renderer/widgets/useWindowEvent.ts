import { useEffect, useEffectEvent } from 'react'

/** Listens to the window before any element of the page does. Calls the `listener` of the latest render. */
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
