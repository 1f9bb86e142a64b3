import { useEffect, useState } from 'react'

/** The start of the current day. A window that was open overnight updates it when it gets the focus. */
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
