import type { Dialogs } from '#desktop/contract'
import { translateUiText, type UiTextParams } from '#shared/i18n/translate'
import { DEFAULT_SETTINGS } from '#shared/settings/schema'
import { resolveAppUiLocale } from '../base/language'
import type { SettingsStore } from '../settings/settings-store'

export interface Messenger {
  /** Missing when the start failed before there were any. */
  settings?: Pick<SettingsStore, 'read'>
  dialogs: Pick<Dialogs, 'error'>
}

/**
 * For what no window can say. In a dialog, and on the console of whoever started the application, which a packaged
 * build leaves silent.
 */
export async function tellUser(
  { settings, dialogs }: Messenger,
  title: string,
  text: string,
  params?: UiTextParams,
): Promise<void> {
  // Perhaps no snapshot has told the language yet.
  const stored = await settings?.read().catch(() => DEFAULT_SETTINGS)
  const { resolved: language } = resolveAppUiLocale(stored ?? DEFAULT_SETTINGS)
  const message = translateUiText(language, text, params)
  process.stderr.write(`${message}\n`)
  await dialogs.error(translateUiText(language, title), message)
}
