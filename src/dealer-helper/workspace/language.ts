import { type Translate, translateUiText } from '#shared/i18n/translate'
import type { DealerWindowManager } from './window-manager'

/** For everything that the helper itself says to the user: the language of its pages. */
export function translator({ latestSnapshot }: DealerWindowManager): Translate {
  const language = latestSnapshot?.uiLocale.resolved ?? 'zh'
  return (text, params) => translateUiText(language, text, params)
}
