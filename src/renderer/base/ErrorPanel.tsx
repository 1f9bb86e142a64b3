/*
 * Fills the page with an error when it can't be displayed. `BootErrorPanel` prepares the
 * translated texts for a failed start and hands them to `ErrorPanel`, which only lays them out.
 * The language is passed as a prop, so neither component needs a context.
 */
import type { ResolvedUiLanguage } from '#shared/i18n/translate'
import { translateUiText } from '#shared/i18n/translate'
import './ErrorPanel.css'

interface ErrorPanelProps {
  kicker: string
  heading: string
  /** The heading in another language, for users who can't read the first one. */
  subheading?: string
  message: string
}

/** Shown in place of a page that can't be displayed. */
export function ErrorPanel({ kicker, heading, subheading, message }: ErrorPanelProps) {
  return (
    <main className="error-panel" role="alert">
      <p className="error-panel__kicker">{kicker}</p>
      <h1>
        {heading}
        {subheading && <span>{subheading}</span>}
      </h1>
      <p className="error-panel__message selectable">{message}</p>
    </main>
  )
}

/**
 * Errors that begin with this have a variable rest, which can't be part of a translation key.
 * "初始化失败：timeout" is split, and "timeout" is inserted into the translated sentence as `message`.
 */
const STARTING_FAILED = '初始化失败：'

interface BootErrorPanelProps {
  error: string
  language: ResolvedUiLanguage
}

export function BootErrorPanel({ error, language }: BootErrorPanelProps) {
  const t = (text: string, params?: Record<string, string>) => translateUiText(language, text, params)
  // Chinese readers get an English subheading as well; for other languages it is left out.
  return (
    <ErrorPanel
      kicker={t('启动失败 · Startup Error')}
      heading={t('Nuvra 无法完成启动。')}
      subheading={language === 'zh' ? 'Nuvra could not finish booting.' : undefined}
      message={
        error.startsWith(STARTING_FAILED)
          ? t('初始化失败：{{message}}', { message: error.slice(STARTING_FAILED.length) })
          : t(error)
      }
    />
  )
}
