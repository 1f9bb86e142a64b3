// Simulates the states of an update, to see what the pages show.
import { setTimeout as delay } from 'node:timers/promises'
import { buildSettings } from '#shared/build-settings'
import type { SimulatedUpdateKind } from '#shared/dev/requests'
import { type UpdateInfo, updateInfoSchema } from '#shared/updates/records'
import { broadcastSnapshot, startBroadcast } from '../base/host'
import { serviceOrigin } from '../base/service-origin'

const SHOWN_MS = 15_000
/**
 * Pages get the idle state for this time before "up-to-date" or "error", so that they notice when the same
 * state comes again.
 */
const IDLE_MS = 80

const IDLE = updateInfoSchema.parse({})
const NEXT_VERSION = '99.0.0'

const PRESETS: Record<SimulatedUpdateKind, Partial<UpdateInfo>> = {
  available: { state: 'available', version: NEXT_VERSION },
  downloading: { state: 'downloading', version: NEXT_VERSION, progress: 42 },
  downloaded: { state: 'downloaded', version: NEXT_VERSION, progress: 100 },
  'first-run': {
    isFirstRunAfterUpdate: true,
    previousVersion: '1.0.10',
    installedVersion: '5.2.0',
    releaseTitle: 'Nuvra 5.2：说得更快，写得更准',
    releaseTitleEn: 'Nuvra 5.2: Speak faster, write better',
  },
  'up-to-date': { state: 'up-to-date' },
  error: { state: 'error', error: '检查更新失败' },
  'force-upgrade': {
    state: 'available',
    version: NEXT_VERSION,
    updateRequired: true,
    releaseNotes: '此版本包含关键安全修复。',
    downloadUrl: `${serviceOrigin(buildSettings.updateOrigin)}/Nuv-${NEXT_VERSION}-arm64.dmg`,
  },
}

interface UpdateRecord {
  getState(): UpdateInfo
  /** Replaces the state of the update without sending it to the pages. */
  replaceState(state: UpdateInfo): void
}

/**
 * Returns a function that simulates a state of an update. SHOWN_MS after the last simulated state, the real
 * one is restored.
 */
export function updateSimulation(updater: UpdateRecord): (kind: SimulatedUpdateKind) => Promise<void> {
  let real: UpdateInfo | null = null
  let ending: NodeJS.Timeout | undefined

  async function show(state: UpdateInfo): Promise<void> {
    real ??= updater.getState()
    updater.replaceState(state)
    await broadcastSnapshot()
  }

  function end(): void {
    if (real) updater.replaceState(real)
    real = null
    startBroadcast()
  }

  return async kind => {
    if (!Object.hasOwn(PRESETS, kind)) return
    clearTimeout(ending)
    try {
      if (kind === 'up-to-date' || kind === 'error') {
        await show(IDLE)
        await delay(IDLE_MS)
      }
      await show({ ...IDLE, ...PRESETS[kind] })
    } finally {
      clearTimeout(ending)
      ending = setTimeout(end, SHOWN_MS).unref()
    }
  }
}
