import { useState } from 'react'
import { useToast } from '../widgets/toasts'

/**
 * Runs a request to the main process. If it fails, the error is logged, and the text `failure`, if any, is
 * shown in a toast.
 */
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
