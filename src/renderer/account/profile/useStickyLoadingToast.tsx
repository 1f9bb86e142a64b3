import { useEffect } from 'react'
import { Spinner } from '../../widgets/Spinner'
import { useToast } from '../../widgets/toasts'

/** What is over before anybody could read of it is no news. */
const NOTICEABLE_MS = 300

/** Tells that something loads, for as long as it does. */
export function useStickyLoadingToast(isLoading: boolean, text: string): void {
  const toast = useToast()
  useEffect(() => {
    if (!isLoading) return
    let id: number | undefined
    const timer = setTimeout(() => {
      id = toast.show(text, { closable: false, icon: <Spinner /> })
    }, NOTICEABLE_MS)
    return () => {
      clearTimeout(timer)
      if (id !== undefined) toast.dismiss(id)
    }
  }, [isLoading, text, toast])
}
