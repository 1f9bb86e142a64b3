import type { UiLanguagePreference } from '../settings/vocabulary'
import type { ResolvedUiLanguage, UiLocaleState } from '../snapshot/records'
import { UI_TEXT_EN } from './en/index'
import { UI_TEXT_EN_SINGULAR } from './singular'

export type { ResolvedUiLanguage, UiLocaleState }
export type UiTextParams = Record<string, string | number | null | undefined>
/** `translateUiText` bound to a language. Pages call it `t`, the main process `mt`. */
export type Translate = (text: string, params?: UiTextParams) => string

/** Locales in which dates and numbers are formatted, by the language of the interface. */
export const DATE_LOCALES: Record<ResolvedUiLanguage, string> = { zh: 'zh-CN', en: 'en-US' }

/**
 * Translates a text of the interface and fills in its parameters. The Chinese text is the key. A text without
 * a translation is returned as it is, so that texts which are already translated can be passed again.
 */
export function translateUiText(language: string, text: string, params?: UiTextParams): string {
  const template = language === 'en' ? englishText(text, params?.count ?? params?.n) : text
  if (!params) return template
  return template.replace(/\{\{([A-Za-z0-9_]+)\}\}/g, (_, name: string) =>
    Object.hasOwn(params, name) ? String(params[name] ?? '') : '',
  )
}

function englishText(text: string, count: string | number | null | undefined): string {
  if (count === 1 && Object.hasOwn(UI_TEXT_EN_SINGULAR, text)) return UI_TEXT_EN_SINGULAR[text]!
  return Object.hasOwn(UI_TEXT_EN, text) ? UI_TEXT_EN[text]! : text
}

export function uiLanguageOfLocale(locale: string): ResolvedUiLanguage {
  return locale.trim().toLowerCase().startsWith('zh') ? 'zh' : 'en'
}

export function resolveUiLanguage(
  preference: UiLanguagePreference,
  systemLocale: string,
): ResolvedUiLanguage {
  return preference === 'system' ? uiLanguageOfLocale(systemLocale) : preference
}

export function resolveUiLocale(preference: UiLanguagePreference, systemLocale: string): UiLocaleState {
  return { systemLocale, resolved: resolveUiLanguage(preference, systemLocale) }
}
