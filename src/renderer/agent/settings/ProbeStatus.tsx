/*
 * Turns the state of a test into a line of text with an icon. While a test is idle or running the
 * status element is empty; once it has ended, `ProbeResult` shows either the reason for the
 * failure or the duration, with a warning if there is one. The same code serves both kinds of
 * test, since `probeSuccess` tells their results apart.
 */
import { CircleAlert, CircleCheck, TriangleAlert } from 'lucide-react'
import type { AgentModelProbeResult, AgentSearchProbeResult } from '#shared/agent/model'
import { useI18n } from '../../base/i18n'
import type { ProbeState } from './model-settings'
import { PROBE_FAILURE_MESSAGES, probeSuccess } from './probe-texts'

/** The result of a test of the language model or the web search. */
export function ProbeStatus({
  state,
}: {
  state: ProbeState<AgentModelProbeResult | AgentSearchProbeResult>
}) {
  return (
    // This element stays when it is empty: screen readers announce only changes to an element that they know.
    <div className="probe-status" role="status">
      {state.phase === 'ended' && <ProbeResult result={state.result} />}
    </div>
  )
}

function ProbeResult({ result }: { result: AgentModelProbeResult | AgentSearchProbeResult }) {
  const { t } = useI18n()
  if (!result.ok) {
    // `reason` selects a translated sentence, while `detail` is shown untranslated. A `status` of
    // 401, for instance, appends ` (HTTP 401)`; without a status nothing is appended.
    const { reason, status, detail } = result
    return (
      <>
        <p className="probe-status__line probe-status__line--error">
          <CircleAlert aria-hidden />
          <span>
            {t(PROBE_FAILURE_MESSAGES[reason])}
            {status !== undefined && ` (HTTP ${status})`}
          </span>
        </p>
        {detail && <p className="probe-status__detail selectable">{detail}</p>}
      </>
    )
  }
  // `message` is a key with a placeholder for the duration: a latency of 5 yields `5 ms`. Only a
  // model test that made no tool call brings a `warning`.
  const { message, warning } = probeSuccess(result)
  return (
    <>
      <p className="probe-status__line probe-status__line--ok">
        <CircleCheck aria-hidden />
        <span>{t(message, { ms: result.latencyMs })}</span>
      </p>
      {warning && (
        <p className="probe-status__line probe-status__line--warning">
          <TriangleAlert aria-hidden />
          <span>{t(warning)}</span>
        </p>
      )}
    </>
  )
}
