import { useEffect } from 'react'
import { Spinner } from '../../widgets/Spinner'
import { useToast } from '../../widgets/toasts'

/** Loading that finishes within this time shows no toast. */
const NOTICEABLE_MS = 300

/** Shows a toast for as long as something is loading. */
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
