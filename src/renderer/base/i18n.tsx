import { createContext, type ReactNode, useContext, useEffect, useMemo } from 'react'
import {
  DATE_LOCALES,
  type ResolvedUiLanguage,
  type Translate,
  translateUiText,
  uiLanguageOfLocale,
} from '#shared/i18n/translate'

interface PageTexts {
  t: Translate
  language: ResolvedUiLanguage
  /** Formats dates and numbers. */
  dateLocale: string
}

/** What speaks before the first snapshot names the user's choice. */
export const systemLanguage = () => uiLanguageOfLocale(navigator.language)

const LanguageContext = createContext<ResolvedUiLanguage | null>(null)

export function I18nProvider({ language, children }: { language: ResolvedUiLanguage; children: ReactNode }) {
  // Screen readers speak by it, and fonts draw Chinese characters by it.
  useEffect(() => {
    document.documentElement.lang = DATE_LOCALES[language]
  }, [language])
  return <LanguageContext value={language}>{children}</LanguageContext>
}

export function useI18n(): PageTexts {
  const language = useContext(LanguageContext) ?? systemLanguage()
  return useMemo(
    () => ({
      t: (text, params) => translateUiText(language, text, params),
      language,
      dateLocale: DATE_LOCALES[language],
    }),
    [language],
  )
}
