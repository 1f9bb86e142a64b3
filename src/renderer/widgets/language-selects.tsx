/*
 * Two dropdowns of languages, built from shared lists on top of the common `Select`. Both pass
 * `value` and `ariaLabel` straight through and narrow the chosen code to its language type before
 * they report it. One translates a label for each language, while the other picks between two
 * stored names.
 */
import {
  SPEECH_LANGUAGES,
  type SpeechLanguage,
  TRANSLATION_TARGET_LANGUAGES,
  type TranslationTargetLanguage,
} from '#shared/languages'
import { useI18n } from '../base/i18n'
import { Select } from './Select'

interface LanguageSelectProps<Language> {
  value: Language
  onChange: (language: Language) => void
  ariaLabel: string
}

/** Selects the language that the user speaks. */
export function SpeechLanguageSelect({ onChange, ...rest }: LanguageSelectProps<SpeechLanguage>) {
  const { t } = useI18n()
  return (
    <Select {...rest} onChange={code => onChange(code as SpeechLanguage)}>
      {SPEECH_LANGUAGES.map(({ code, label }) => (
        <option key={code} value={code}>
          {t(label)}
        </option>
      ))}
    </Select>
  )
}

/** Selects the language into which a dictation is translated. */
export function TargetLanguageSelect({ onChange, ...rest }: LanguageSelectProps<TranslationTargetLanguage>) {
  // Only the interface language `zh` gets the Chinese names. With any other, the English ones are
  // shown.
  const { language } = useI18n()
  return (
    <Select {...rest} onChange={code => onChange(code as TranslationTargetLanguage)}>
      {TRANSLATION_TARGET_LANGUAGES.map(({ code, nameZh, nameEn }) => (
        <option key={code} value={code}>
          {language === 'zh' ? nameZh : nameEn}
        </option>
      ))}
    </Select>
  )
}
