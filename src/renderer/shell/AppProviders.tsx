import type { ReactNode } from 'react'
import { TooltipProvider } from '../widgets/Tooltip'
import { ToastProvider } from '../widgets/toasts'

/** What the screens of a window share. */
export function AppProviders({ children }: { children: ReactNode }) {
  return (
    <TooltipProvider>
      <ToastProvider>{children}</ToastProvider>
    </TooltipProvider>
  )
}
