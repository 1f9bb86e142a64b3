/*
 * Replaces a view that throws while rendering with a notice and a button, and logs the error.
 */
import { Component, type ReactNode } from 'react'
import { useI18n } from '../base/i18n'
import { Button } from '../widgets/Button'
import './ViewErrorBoundary.css'

/** One view that fails takes neither the window nor the other views with it. */
export class ViewErrorBoundary extends Component<{ children: ReactNode }, { hasFailed: boolean }> {
  override state = { hasFailed: false }

  static getDerivedStateFromError() {
    return { hasFailed: true }
  }

  override componentDidCatch(error: unknown): void {
    console.error('[nuv-renderer] view render failed', error)
  }

  override render(): ReactNode {
    // Trying again clears the flag, which mounts the children anew: the state they had before the
    // failure is gone. If they throw again, the notice returns.
    return this.state.hasFailed ? (
      <FailedView onTryAgain={() => this.setState({ hasFailed: false })} />
    ) : (
      this.props.children
    )
  }
}

function FailedView({ onTryAgain }: { onTryAgain: () => void }) {
  const { t } = useI18n()
  return (
    <div className="failed-view" role="alert">
      <h2>{t('此页面无法显示')}</h2>
      <p>{t('其他页面不受影响。')}</p>
      <Button onClick={onTryAgain}>{t('重试')}</Button>
    </div>
  )
}
