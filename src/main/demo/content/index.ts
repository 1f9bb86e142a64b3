import type { ResolvedUiLanguage } from '#shared/i18n/translate'
import type { DemoContent } from './content'
import { CONTENT_EN } from './en'
import { CONTENT_ZH } from './zh'

export type { DemoContent }

/** The samples of demo mode: a small team prepares the launch of a voice workspace. */
export const DEMO_WORKSPACE_CONTENT: Record<ResolvedUiLanguage, DemoContent> = {
  zh: CONTENT_ZH,
  en: CONTENT_EN,
}
