import type { ReactNode } from 'react'
import type { AgentModelProbeResult, AgentSearchProbeResult } from '#shared/agent/model'
import { Button } from '../../widgets/Button'
import { Spinner } from '../../widgets/Spinner'
import type { ProbeState } from './model-settings'
import { ProbeStatus } from './ProbeStatus'

interface TestRowProps {
  probe: ProbeState<AgentModelProbeResult | AgentSearchProbeResult>
  variant: 'primary' | 'secondary'
  onTest: () => void
  /** The label of the button that starts the test. */
  children: ReactNode
}

/** A button that tests the settings in the rows above, and the result. */
export function TestRow({ probe, variant, onTest, children }: TestRowProps) {
  const isRunning = probe.phase === 'running'
  return (
    <div className="setting-row">
      <ProbeStatus state={probe} />
      <Button variant={variant} disabled={isRunning} onClick={onTest}>
        {isRunning && <Spinner />}
        {children}
      </Button>
    </div>
  )
}
