// Replays a stored recording through the whole speech recognition, as often as requested, and measures the
// result.
import { existsSync } from 'node:fs'
import { setTimeout as delay } from 'node:timers/promises'
import { Mutex } from 'async-mutex'
import type { Page } from '#desktop/contract'
import { type ReplayAsrReply, type ReplayAsrRequest, replayAsrRequestSchema } from '#shared/dev/records'
import { DEFAULT_SETTINGS } from '#shared/settings/schema'
import { isDemoModeActive } from '../base/demo-state'
import { mt } from '../base/language'
import { isAppQuitting } from '../base/quitting'
import { sendEventToPage } from '../base/requests'
import { mainState } from '../base/state'
import { AsrSessionError } from '../dictation/backend/errors'
import type { WarmSessionManager } from '../dictation/warm/manager'
import type { RecordingsModule } from '../recordings/module'
import type { SettingsStore } from '../settings/settings-store'
import { type ReplayRunServices, replayOnce } from './replay-run'

const WARM_LIMIT_MS = 5_000
const WARM_POLL_MS = 100

export interface ReplayServices extends ReplayRunServices {
  isPackaged: boolean
  settings: Pick<SettingsStore, 'read'>
  recordings: Pick<RecordingsModule, 'getRecordingPath' | 'getNoteRecordingPath'>
  warm: Pick<
    WarmSessionManager,
    'startWarmSessionManager' | 'stopWarmSessionManager' | 'claimPrewarmedSession' | 'resolveWarmAudioDevice'
  >
}

/** Runs replays one after another, since two at once would take each other's speech sessions. */
const replays = new Mutex()

/** Replays a recording, and sends the result of each run to the page as soon as it has ended. */
export async function replayDebugAsr(
  services: ReplayServices,
  page: Page,
  wanted: unknown,
): Promise<ReplayAsrReply> {
  if (isDemoModeActive()) throw new Error(mt('演示模式下不可用'))
  if (services.isPackaged) throw new Error('debug replay is disabled in packaged builds')
  const { data: request, error } = replayAsrRequestSchema.safeParse(wanted)
  if (!request) throw new Error(`invalid replay request: ${error.message}`)
  return replays.runExclusive(() =>
    withWarmSessionsPaused(services.warm, request, () => replay(services, page, request)),
  )
}

/**
 * Runs `work` without the speech session that is normally kept ready, or with a new one if `useWarm` is set:
 * the back end allows only one session for each user. Afterwards, sessions are kept ready as before.
 */
async function withWarmSessionsPaused<Result>(
  warm: ReplayServices['warm'],
  { useWarm }: ReplayAsrRequest,
  work: () => Promise<Result>,
): Promise<Result> {
  const wasRunning = mainState.warmSessionManagerRunning
  warm.stopWarmSessionManager()
  try {
    if (useWarm) {
      warm.startWarmSessionManager()
      await warmSessionStands()
    }
    return await work()
  } finally {
    if (useWarm) warm.stopWarmSessionManager()
    if (wasRunning && !isAppQuitting()) warm.startWarmSessionManager()
  }
}

async function warmSessionStands(): Promise<void> {
  const end = Date.now() + WARM_LIMIT_MS
  while (mainState.warmState !== 'ready' && Date.now() < end) await delay(WARM_POLL_MS)
}

async function replay(
  services: ReplayServices,
  page: Page,
  request: ReplayAsrRequest,
): Promise<ReplayAsrReply> {
  const { recordings, settings, signIn, warm } = services
  const { sessionId, kind, times, useWarm } = request
  const filePath =
    kind === 'note' ? recordings.getNoteRecordingPath(sessionId) : recordings.getRecordingPath(sessionId)
  if (!existsSync(filePath)) throw new Error(`recording not found for ${sessionId}`)
  const { accessToken, email } = await signIn.read()
  if (!accessToken) throw new Error(mt('请先登录'))
  const current = await settings.read().catch(() => DEFAULT_SETTINGS)
  const { speechLanguage: language, installId } = current

  const claimWarmSession = async () => {
    if (!useWarm) return null
    const audioDeviceId = await warm.resolveWarmAudioDevice(current)
    const scope = { userId: email || 'unknown', deviceId: installId || 'unknown' }
    return warm.claimPrewarmedSession({ ...scope, audioDeviceId, language, asrModel: 'default' })
  }
  const runs: ReplayAsrReply['runs'] = []
  // Don't go on during a quit: it has ended the runtime program, which another run would start again.
  for (let index = 0; index < times && !isAppQuitting(); index += 1) {
    const run = await replayOnce(services, { request, filePath, language, claimWarmSession }).then(
      result => ({ index, ok: true, error: null, result }),
      failure => ({ index, ok: false, error: failureText(failure), result: null }),
    )
    runs.push(run)
    sendEventToPage(page, 'devReplayAsrProgress', run)
  }
  return { ok: runs.every(run => run.ok), runs, audioPath: filePath, times }
}

function failureText(error: unknown): string {
  if (error instanceof AsrSessionError) return `${error.code}: ${error.message}`
  return error instanceof Error ? error.message : String(error)
}
