import { beforeEach, expect, test, vi } from 'vitest'
import { DEFAULT_SETTINGS, type UserSettings } from '#shared/settings/schema'
import { Telemetry, type TelemetryRecord } from './telemetry'

const app = { version: '1.2.3', isPackaged: true, locale: () => 'en' }
let stored: UserSettings
const settings = {
  read: async () => stored,
  async update(change: (current: UserSettings) => unknown) {
    stored = ((await change(stored)) as UserSettings | null) ?? stored
    return stored
  },
}

class ListeningTelemetry extends Telemetry {
  readonly sent: TelemetryRecord[] = []
  override send(record: TelemetryRecord): void {
    this.sent.push(record)
  }
}
let telemetry: ListeningTelemetry

beforeEach(() => {
  stored = DEFAULT_SETTINGS
  telemetry = new ListeningTelemetry(settings, app)
})

test('an installation keeps its id, and records its install event once', async () => {
  await telemetry.initialize()
  expect(stored.installId).toBe(telemetry.installId)
  const next = new ListeningTelemetry(settings, app)
  await next.initialize()
  expect(next.installId).toBe(telemetry.installId)
  expect([telemetry, next].map(({ sent }) => sent.map(({ event }) => event))).toEqual([['install'], []])
})

test('every record begins with the event and the installation, and ends with the time', () => {
  telemetry.trackWsClose({ code: 4408 })
  const [record] = telemetry.sent
  expect(Object.keys(record!)).toEqual([
    'event',
    'install_id',
    'app_version',
    'platform',
    'code',
    'reason',
    'session_id',
    'alert',
    'timestamp',
  ])
  expect(record).toMatchObject({ event: 'ws_close', app_version: '1.2.3', reason: '', alert: true })
})

test('a dictation that never reached the back end has no durations that depend on it', () => {
  telemetry.trackSessionStartup({
    sessionId: 's',
    prewarmHit: false,
    hotkeyAt: 1_000,
    startSessionEnterAt: 1_010,
    localCaptureStartedAt: 1_100,
    soundCuePlayedAt: 1_020,
    muteReadyAt: 1_050,
    coldStart: true,
    failed: true,
    failureStage: 'create_session',
  })
  expect(telemetry.sent[0]).toMatchObject({
    warm_miss: true,
    hotkey_to_local_capture_ms: 100,
    mute_ready_to_local_capture_ms: 50,
    local_capture_before_mute_ready: false,
    asr_ready_at: undefined,
    hotkey_to_asr_ready_ms: null,
    hotkey_to_server_ready_ms: null,
    recording_visible_before_ready: false,
  })
})

test('telemetry is printed on the console of development builds only', () => {
  const info = vi.spyOn(console, 'info').mockImplementation(() => {})
  new Telemetry(settings, app).trackAppOpen()
  expect(info).not.toHaveBeenCalled()
  new Telemetry(settings, { ...app, isPackaged: false }).trackAppOpen()
  expect(info).toHaveBeenCalledWith('[nuv] telemetry:', 'app_open', expect.anything())
  info.mockRestore()
})
