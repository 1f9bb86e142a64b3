import type { ReactNode } from 'react'
import { TooltipProvider } from '../widgets/Tooltip'
import { ToastProvider } from '../widgets/toasts'

/** Provides tooltips and toasts for all screens of a window. */
export function AppProviders({ children }: { children: ReactNode }) {
  return (
    <TooltipProvider>
      <ToastProvider>{children}</ToastProvider>
    </TooltipProvider>
  )
}
