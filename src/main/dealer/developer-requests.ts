import { dealerCommandSchema } from '#shared/dealer/protocol'
import {
  type DealerDragPerfReport,
  dealerDragLoadProfileSchema,
  dealerDragPerfReportSchema,
  dealerStressConfigSchema,
} from '#shared/dealer/records'
import { buildSnapshot } from '../base/host'
import type { RequestHandlers } from '../base/requests'
import type { DealerClient } from './client'
import type { SimulatedDragResult } from './events'
import type { PendingAnswers } from './pending-answers'
import type { DealerStress } from './stress'

interface DeveloperServices {
  client: Pick<DealerClient, 'sendDealerCommand'>
  stress: DealerStress
  perfReports: PendingAnswers<DealerDragPerfReport>
  simulatedDrags: PendingAnswers<SimulatedDragResult>
}

/** Returns a report on how smoothly panes are dragged, for the case that nothing was measured. */
export function emptyDealerDragPerfReport(): DealerDragPerfReport {
  const zeros = Object.keys(dealerDragPerfReportSchema.shape).map(name => [name, 0])
  return dealerDragPerfReportSchema.parse({ ...Object.fromEntries(zeros), dragRunId: null, passed: false })
}

export function dealerDeveloperRequests({
  client,
  stress,
  perfReports,
  simulatedDrags,
}: DeveloperServices): RequestHandlers {
  return {
    debugStartDealerStress(_page, config) {
      const { data } = dealerStressConfigSchema.safeParse(config)
      if (!data) throw new Error('Invalid dealer stress config')
      stress.startDealerStress(data)
      return buildSnapshot()
    },
    debugStopDealerStress() {
      stress.stopDealerStress()
      return buildSnapshot()
    },
    debugDealerPerfClear() {
      client.sendDealerCommand({ kind: 'debug-perf-clear' })
      return { ok: true }
    },
    debugDealerPerfReport: () =>
      perfReports.ask(requestId =>
        client.sendDealerCommand({ kind: 'debug-perf-report-request', requestId }),
      ),
    debugDealerSimulateDrag: (_page, request) =>
      simulatedDrags.ask(requestId => {
        const commit = Boolean(request?.commit)
        const { data } = dealerCommandSchema.safeParse({
          ...request,
          commit,
          kind: 'debug-simulate-drag',
          requestId,
        })
        return data !== undefined && client.sendDealerCommand(data)
      }),
    debugDealerSetLoadProfile(_page, chosen) {
      const { data: profile } = dealerDragLoadProfileSchema.safeParse(chosen)
      if (!profile) return { ok: false, error: 'invalid profile' }
      client.sendDealerCommand({ kind: 'debug-set-load-profile', profile })
      return { ok: true }
    },
  }
}
