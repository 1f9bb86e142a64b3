import { useState } from 'react'
import { useToast } from '../widgets/toasts'

/** Runs a request to the main process. If it fails, logs the error and shows the text `failure`, if any. */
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
