import { type Translate, translateUiText } from '#shared/i18n/translate'
import type { DealerWindowManager } from './window-manager'

/**
 * Returns the translator for texts that the helper shows outside its pages, such as menus. It uses the
 * language of the pages.
 */
export function translator({ latestSnapshot }: DealerWindowManager): Translate {
  const language = latestSnapshot?.uiLocale.resolved ?? 'zh'
  return (text, params) => translateUiText(language, text, params)
}
