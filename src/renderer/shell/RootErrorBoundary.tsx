/*
 * Catches what is thrown while the window renders, and shows an explanation in place of the whole
 * tree. React first calls `getDerivedStateFromError`, whose message makes `render` switch to the
 * panel, and then `componentDidCatch`.
 */
import { Component, type ReactNode } from 'react'
import { type Translate, translateUiText } from '#shared/i18n/translate'
import { ErrorPanel } from '../base/ErrorPanel'
import { systemLanguage } from '../base/i18n'

interface RootErrorBoundaryState {
  /**
   * `null` means that nothing has failed. An error with an empty message still counts as a
   * failure, because `render` compares with `null`.
   */
  message: string | null
}

/** Shows an error, until the window is reloaded, if rendering fails outside of any `ViewErrorBoundary`. */
export class RootErrorBoundary extends Component<{ children: ReactNode }, RootErrorBoundaryState> {
  override state: RootErrorBoundaryState = { message: null }

  static getDerivedStateFromError(error: unknown): RootErrorBoundaryState {
    return { message: error instanceof Error ? error.message : String(error) }
  }

  override componentDidCatch(error: unknown): void {
    // Reports the failure to render like an uncaught error, which gets it into the log.
    reportError(error)
  }

  override render(): ReactNode {
    const { message } = this.state
    if (message === null) return this.props.children
    // A class can't call `useI18n`, so the texts are translated directly, into the system's
    // language.
    const t: Translate = (text, params) => translateUiText(systemLanguage(), text, params)
    return (
      <ErrorPanel
        kicker={t('渲染异常')}
        heading={t('Nuvra 渲染失败。')}
        message={describeRenderError(message, t)}
      />
    )
  }
}

/**
 * Recognizes React's errors about hooks by a part of their English text. Other messages are passed
 * on unchanged within a general sentence.
 */
export function describeRenderError(message: string, t: Translate): string {
  if (message.includes('Rendered more hooks')) {
    return t('组件前后两次渲染执行的 Hook 数量不一致，通常是因为在条件分支里调用了 Hook。')
  }
  if (message.includes('Rendered fewer hooks')) {
    return t('组件本次渲染执行的 Hook 数量比预期更少，通常是因为某个 Hook 被条件分支跳过了。')
  }
  if (message.includes('Invalid hook call')) {
    return t('检测到无效的 Hook 调用，请检查 Hook 是否只在函数组件或自定义 Hook 顶层调用。')
  }
  return t('渲染器发生异常：{{message}}', { message })
}
