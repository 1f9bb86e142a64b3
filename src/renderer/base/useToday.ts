import { useEffect, useState } from 'react'

/** When today began. A window that was left open overnight learns of the new day when its user comes back. */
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
