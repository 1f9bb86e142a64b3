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
  /** The locale in which dates and numbers are formatted. */
  dateLocale: string
}

/** The language of the page until the first snapshot brings the user's choice. */
export const systemLanguage = () => uiLanguageOfLocale(navigator.language)

const LanguageContext = createContext<ResolvedUiLanguage | null>(null)

export function I18nProvider({ language, children }: { language: ResolvedUiLanguage; children: ReactNode }) {
  // Sets `lang`, by which screen readers select a voice, and fonts the regional shapes of Chinese characters.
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
