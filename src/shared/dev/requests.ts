import type { z } from 'zod'
import type { DealerDragLoadProfile, DealerDragPerfReport, dealerStressConfigSchema } from '../dealer/records'
import type { Point } from '../geometry'
import type { DealerSourceId } from '../settings/vocabulary'
import type { AppSnapshot } from '../snapshot/records'
import type {
  PolishContextDebugBackendResult,
  PolishContextDebugProbe,
  polishContextDebugBackendRequestSchema,
  polishContextDebugProbeRequestSchema,
} from './polish-probe'
import type {
  ProbeWsConnectReply,
  ProbeWsConnectRequest,
  ReplayAsrReply,
  replayAsrRequestSchema,
} from './records'

export type SimulatedUpdateKind =
  'available' | 'downloading' | 'downloaded' | 'first-run' | 'up-to-date' | 'error' | 'force-upgrade'

export interface SimulatedDragRequest {
  sourceId: DealerSourceId
  points: Point[]
  paneSize: { width: number; height: number }
  /** Whether the simulated drag of a pane ends with a drop; otherwise it is cancelled. */
  commit: boolean
}

export interface DeveloperRequests {
  debugEnableDemoMode(): AppSnapshot
  debugDisableDemoMode(): AppSnapshot
  debugSimulateUpdate(kind: SimulatedUpdateKind): void
  debugSeedWelcomeNote(): AppSnapshot
  debugShowCapsuleDropToast(): void
  debugProbePolishContext(
    request?: z.input<typeof polishContextDebugProbeRequestSchema>,
  ): PolishContextDebugProbe
  debugSendPolishContextProbe(
    request: z.input<typeof polishContextDebugBackendRequestSchema>,
  ): PolishContextDebugBackendResult
  debugSetAlwaysOnTop(onTop: boolean): boolean

  debugStartDealerStress(config: z.input<typeof dealerStressConfigSchema>): AppSnapshot
  debugStopDealerStress(): AppSnapshot
  debugDealerPerfClear(): { ok: true }
  debugDealerPerfReport(): DealerDragPerfReport
  debugDealerSimulateDrag(request: SimulatedDragRequest): { ok: boolean; appliedMoves: number }
  debugDealerSetLoadProfile(profile: DealerDragLoadProfile): { ok: true } | { ok: false; error: string }

  devReplayAsr(request: z.input<typeof replayAsrRequestSchema>): ReplayAsrReply
  devProbeWsConnect(request: ProbeWsConnectRequest): ProbeWsConnectReply
}
