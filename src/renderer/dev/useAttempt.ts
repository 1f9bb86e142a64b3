import { useState } from 'react'
import { useToast } from '../widgets/toasts'

/** Runs what asks the process behind the page. What fails is logged, and told where there is a text for it. */
export function useAttempt() {
  const toast = useToast()
  const [isRunning, setRunning] = useState(false)

  const attempt = async (name: string, work: () => Promise<unknown>, failure?: string): Promise<void> => {
    setRunning(true)
    try {
      await work()
    } catch (error) {
      console.error(`[nuv-renderer] ${name} failed`, error)
      if (failure) toast.show(failure)
    } finally {
      setRunning(false)
    }
  }
  return { attempt, isRunning }
}
