import { Activity, type ReactNode, Suspense, useState } from 'react'
import { useI18n } from '../base/i18n'
import { Spinner } from './Spinner'
import { ViewErrorBoundary } from './ViewErrorBoundary'
import './RetainedView.css'

interface RetainedViewProps {
  active: boolean
  /** Whether the view's effects, such as subscriptions and timers, are stopped while it is hidden. */
  suspendEffects?: boolean
  children: ReactNode
}

/** Renders a view when it is first shown, and keeps its state while it is hidden. */
export function RetainedView({ active, suspendEffects = true, children }: RetainedViewProps) {
  const [wasActive, setWasActive] = useState(active)
  if (active && !wasActive) setWasActive(true)
  if (!active && !wasActive) return null
  const isResting = suspendEffects && !active
  return (
    <div className="retained-view" hidden={!active}>
      <ViewErrorBoundary>
        <Suspense fallback={<LoadingRow />}>
          <Activity mode={isResting ? 'hidden' : 'visible'}>{children}</Activity>
        </Suspense>
      </ViewErrorBoundary>
    </div>
  )
}

function LoadingRow() {
  const { t } = useI18n()
  return (
    <div className="retained-view__loading" role="status">
      <Spinner />
      {t('加载中...')}
    </div>
  )
}
