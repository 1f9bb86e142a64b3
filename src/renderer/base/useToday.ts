import { useEffect, useState } from 'react'

/**
 * The start of the current day. In a window that was left open overnight, it is updated when the window gets
 * the focus.
 */
export function useToday(): number {
  const [today, setToday] = useState(startOfToday)
  useEffect(() => {
    const update = () => setToday(startOfToday())
    update()
    window.addEventListener('focus', update)
    return () => window.removeEventListener('focus', update)
  }, [])
  return today
}

function startOfToday(): number {
  return new Date().setHours(0, 0, 0, 0)
}
