import type { ReactNode } from 'react'
import type { ResolvedUiLanguage } from '#shared/i18n/translate'
import { I18nProvider } from '../base/i18n'
import { TooltipProvider } from '../widgets/Tooltip'
import { ToastProvider } from '../widgets/toasts'

/** What the screens of a window share. */
export function AppProviders({ language, children }: { language: ResolvedUiLanguage; children: ReactNode }) {
  return (
    <I18nProvider language={language}>
      <TooltipProvider>
        <ToastProvider>{children}</ToastProvider>
      </TooltipProvider>
    </I18nProvider>
  )
}
