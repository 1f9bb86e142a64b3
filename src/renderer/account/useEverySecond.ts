import { useEffect, useEffectEvent } from 'react'

export function useEverySecond(isRunning: boolean, onSecond: () => void): void {
  const tick = useEffectEvent(onSecond)
  useEffect(() => {
    if (!isRunning) return
    const timer = setInterval(() => tick(), 1000)
    return () => clearInterval(timer)
  }, [isRunning])
}
