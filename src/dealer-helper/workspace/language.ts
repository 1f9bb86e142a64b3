import { type Translate, translateUiText } from '#shared/i18n/translate'
import type { DealerWindowManager } from './window-manager'

/** Returns the translator for the helper's menus and notices, into the language of its pages. */
export function translator({ latestSnapshot }: DealerWindowManager): Translate {
  const language = latestSnapshot?.uiLocale.resolved ?? 'zh'
  return (text, params) => translateUiText(language, text, params)
}
