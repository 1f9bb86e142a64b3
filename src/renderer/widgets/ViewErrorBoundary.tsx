import { Component, type ReactNode } from 'react'
import { flushAllDrafts } from '../base/bridge/draft-flushers'
import { useI18n } from '../base/i18n'
import { CodeNotLoaded } from '../base/loaded-code'
import { Button } from './Button'
import './ViewErrorBoundary.css'

/** Shows an error in place of a view that failed to render. The window and its other views keep working. */
export class ViewErrorBoundary extends Component<{ children: ReactNode }, { failure: unknown }> {
  override state: { failure: unknown } = { failure: null }

  static getDerivedStateFromError(failure: unknown) {
    return { failure }
  }

  override componentDidCatch(error: unknown): void {
    // Reports the failure to render like an uncaught error, which gets it into the log.
    reportError(error)
  }

  override render(): ReactNode {
    const { failure } = this.state
    if (!failure) return this.props.children
    const drawAnew = () => this.setState({ failure: null })
    return <FailedView onTryAgain={failure instanceof CodeNotLoaded ? loadPageAnew : drawAnew} />
  }
}

async function loadPageAnew(): Promise<void> {
  await flushAllDrafts().catch(error => console.error('[nuv-renderer] could not save drafts', error))
  location.reload()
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
