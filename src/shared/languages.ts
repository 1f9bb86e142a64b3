// The settings and the back end use these language codes. Lists on the screen have this order.

export const SPEECH_LANGUAGES = [
  { code: 'auto', label: '自动检测' },
  { code: 'zh', label: '中文 (普通话)' },
  { code: 'en', label: 'English' },
  { code: 'yue', label: '粤语 (广东话)' },
  { code: 'ja', label: '日本語' },
  { code: 'ko', label: '한국어' },
  { code: 'id', label: 'Bahasa Indonesia' },
  { code: 'es', label: 'Español' },
  { code: 'pt', label: 'Português' },
  { code: 'de', label: 'Deutsch' },
  { code: 'fr', label: 'Français' },
  { code: 'fil', label: 'Filipino' },
  { code: 'ms', label: 'Bahasa Melayu' },
  { code: 'th', label: 'ไทย' },
  { code: 'ar', label: 'العربية' },
  { code: 'it', label: 'Italiano' },
  { code: 'bn', label: 'বাংলা' },
  { code: 'el', label: 'Ελληνικά' },
  { code: 'nl', label: 'Nederlands' },
  { code: 'ru', label: 'Русский' },
  { code: 'tr', label: 'Türkçe' },
  { code: 'vi', label: 'Tiếng Việt' },
  { code: 'pl', label: 'Polski' },
  { code: 'ro', label: 'Română' },
  { code: 'ne', label: 'नेपाली' },
  { code: 'uk', label: 'Українська' },
] as const

/**
 * Union of the codes above. It includes 'auto', which stands for detection and not for a language,
 * so code that needs an actual language has to exclude it. Without `as const` on the list, this
 * type would widen to `string`.
 */
export type SpeechLanguage = (typeof SPEECH_LANGUAGES)[number]['code']

/**
 * Keeps the order of the list, with 'auto' first. `includes` on this array takes only a
 * `SpeechLanguage`, so checking a plain string needs a wider type.
 */
export const SPEECH_LANGUAGE_CODES: readonly SpeechLanguage[] = SPEECH_LANGUAGES.map(({ code }) => code)

/**
 * A code from one list can't be assumed to exist in the other. Here Chinese is split by script
 * into 'zh-Hans' and 'zh-Hant', and there is no 'auto'; 'hi' and 'sv' are only here, 'yue' and
 * 'fil' only among the speech languages.
 */
export const TRANSLATION_TARGET_LANGUAGES = [
  { code: 'en', nameZh: '英语', nameEn: 'English' },
  { code: 'zh-Hans', nameZh: '简体中文', nameEn: 'Simplified Chinese' },
  { code: 'zh-Hant', nameZh: '繁体中文', nameEn: 'Traditional Chinese' },
  { code: 'ja', nameZh: '日语', nameEn: 'Japanese' },
  { code: 'ko', nameZh: '韩语', nameEn: 'Korean' },
  { code: 'es', nameZh: '西班牙语', nameEn: 'Spanish' },
  { code: 'fr', nameZh: '法语', nameEn: 'French' },
  { code: 'de', nameZh: '德语', nameEn: 'German' },
  { code: 'it', nameZh: '意大利语', nameEn: 'Italian' },
  { code: 'pt', nameZh: '葡萄牙语', nameEn: 'Portuguese' },
  { code: 'ru', nameZh: '俄语', nameEn: 'Russian' },
  { code: 'ar', nameZh: '阿拉伯语', nameEn: 'Arabic' },
  { code: 'hi', nameZh: '印地语', nameEn: 'Hindi' },
  { code: 'id', nameZh: '印尼语', nameEn: 'Indonesian' },
  { code: 'ms', nameZh: '马来语', nameEn: 'Malay' },
  { code: 'th', nameZh: '泰语', nameEn: 'Thai' },
  { code: 'vi', nameZh: '越南语', nameEn: 'Vietnamese' },
  { code: 'tr', nameZh: '土耳其语', nameEn: 'Turkish' },
  { code: 'nl', nameZh: '荷兰语', nameEn: 'Dutch' },
  { code: 'pl', nameZh: '波兰语', nameEn: 'Polish' },
  { code: 'uk', nameZh: '乌克兰语', nameEn: 'Ukrainian' },
  { code: 'sv', nameZh: '瑞典语', nameEn: 'Swedish' },
] as const

/**
 * Follows the list, so a new entry extends it. Plain 'zh' isn't part of it, and the compiler
 * rejects it as a target.
 */
export type TranslationTargetLanguage = (typeof TRANSLATION_TARGET_LANGUAGES)[number]['code']

/**
 * Codes in the order of the list, starting with 'en'.
 */
export const TRANSLATION_TARGET_LANGUAGE_CODES: readonly TranslationTargetLanguage[] =
  TRANSLATION_TARGET_LANGUAGES.map(({ code }) => code)
