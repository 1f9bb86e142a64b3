// Translation of the texts that the main process itself shows to the user.
import { resolveUiLocale, translateUiText, type UiTextParams } from '#shared/i18n/translate'
import { DEFAULT_SETTINGS, type UserSettings } from '#shared/settings/schema'
import type { ResolvedUiLanguage, RuntimeStatus, UiLocaleState } from '#shared/snapshot/records'
import { getDesktop } from './desktop'
import { mainState } from './state'

const REQUEST_FAILURE_PREFIX = '运行时请求失败 '

export function getSystemLocale(): string {
  const { app } = getDesktop()
  return app.preferredLanguages()[0] || app.locale() || 'en'
}

export function resolveAppUiLocale(settings: Pick<UserSettings, 'uiLanguage'>): UiLocaleState {
  return resolveUiLocale(settings.uiLanguage, getSystemLocale())
}

/** Returns the language of the last snapshot, so that notices and pages change their language together. */
export function currentUiLanguage(): ResolvedUiLanguage {
  return mainState.lastBroadcastedSnapshot?.uiLocale.resolved ?? resolveAppUiLocale(DEFAULT_SETTINGS).resolved
}

export function mt(text: string, params?: UiTextParams): string {
  return translateUiText(currentUiLanguage(), text, params)
}

/**
 * Translates a message. When a request to the runtime program has failed, only the first words are
 * translated: the path and the program's answer stay as they are.
 */
export function localizeMessage(language: ResolvedUiLanguage, message: string): string {
  if (!message.startsWith(REQUEST_FAILURE_PREFIX)) return translateUiText(language, message)
  const detail = message.slice(REQUEST_FAILURE_PREFIX.length)
  return translateUiText(language, '运行时请求失败 {{detail}}', { detail })
}

export function mtMessage(message: string): string {
  return localizeMessage(currentUiLanguage(), message)
}

export function localizeRuntimeStatus(status: RuntimeStatus, language: ResolvedUiLanguage): RuntimeStatus {
  return { ...status, message: localizeMessage(language, status.message) }
}
