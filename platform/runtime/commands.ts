import type { Emit } from '#shared/runtime/events'
import type { ParsedRequest, ReplyInput, RuntimeRequest } from '#shared/runtime/requests'
import type { InputDevices } from './capture/input-devices'
import { probeConnection } from './debug/probe'
import { replayRecording } from './debug/replay'
import type { DesktopAccess } from './desktop-access'
import { RuntimeFailure } from './failure'
import type { PhoneMicrophone } from './phone/phone-microphone'
import type { Dictations } from './session/dictations'
import type { SpeechChannel } from './stream/speech-channel'
import { startFrameOf } from './stream/start-frame'
import type { WarmStreams } from './stream/warm-streams'
import type { SystemAudio } from './system-audio'

export interface CommandParts {
  devices: InputDevices
  dictations: Dictations
  warm: WarmStreams
  channel: SpeechChannel
  desktop: DesktopAccess
  phone: PhoneMicrophone
  systemAudio: SystemAudio
  emit: Emit
}

/** The functions that carry out the main process's requests. `id` is the session id in the path. */
export type Commands = {
  [Request in RuntimeRequest]: (
    asked: ParsedRequest<Request>,
    id: string,
  ) => ReplyInput<Request> | Promise<ReplyInput<Request>>
}

export function createCommands(parts: CommandParts): Commands {
  const { devices, dictations, warm, channel, desktop, phone, systemAudio, emit } = parts
  return {
    'GET /permissions': async () => {
      const [inputs, report] = await Promise.all([devices.list().catch(() => null), desktop.permissions()])
      return { microphone: inputs ? 'granted' : 'unknown', ...report }
    },
    'POST /permissions/request': () => desktop.requestPermission(),
    'GET /devices': () => devices.list(),

    'GET /targets/active': () => desktop.activeTarget(),
    'GET /targets/outside': () => desktop.outsideTarget(),
    'POST /targets/point': asked => desktop.targetAt(asked),
    'POST /insert': asked => desktop.insert(asked),
    'POST /targets/focus': asked => desktop.focusPoint(asked),
    'POST /paste': async asked => ({ pasted: await desktop.paste(asked) }),
    'POST /submit': asked => desktop.submit(asked),
    'POST /selection/read': () => desktop.readSelection(),
    'POST /text-context/read': () => desktop.readTextContext(),
    'POST /keyboard-observer/start': () => desktop.startKeyboardObserver(),
    'POST /keyboard-observer/stop': () => desktop.stopKeyboardObserver(),

    'POST /sessions/start': asked => dictations.start(asked),
    'POST /sessions/:id/online-asr/start': (asked, id) =>
      dictations.attach(id, { ...asked, start: startFrameOf(asked) }),
    'POST /sessions/:id/release-capture': (_, id) => dictations.releaseCapture(id),
    'POST /sessions/:id/stop': (asked, id) => dictations.stop(id, { type: 'stop', ...asked }),
    'POST /sessions/:id/cancel': (_, id) => dictations.cancel(id),
    'GET /sessions/:id/levels': (_, id) => dictations.levels(id),

    'POST /warm/up': asked => {
      if (!dictations.isStreaming) return warm.warmUp({ ...asked, start: startFrameOf(asked) })
      throw new RuntimeFailure('active_asr_session', 'A dictation is using its stream', { status: 409 })
    },
    'POST /warm/drop': asked => warm.drop(asked.warmHandleId),
    'POST /channel/open': asked => channel.open(asked),
    'POST /channel/token': asked => channel.renewToken(asked.sessionToken),
    'POST /channel/close': () => channel.close(),
    'POST /channel/reconnect': () => channel.reconnect(),
    'GET /channel/status': () => ({ available: channel.isAvailable }),

    'POST /hotkeys/announce': asked => desktop.announceHotkeys(asked.hotkeys),
    'POST /hotkeys/register': asked => desktop.registerHotkey(asked),
    'POST /hotkeys/unregister': async asked => ({
      ok: true,
      removed: await desktop.unregisterHotkey(asked.id),
    }),
    'POST /hotkeys/clear': () => desktop.clearHotkeys(),
    'POST /hotkeys/recording/start': () => desktop.startHotkeyRecording(),
    'POST /hotkeys/recording/stop': () => desktop.stopHotkeyRecording(),
    'POST /silent-mode/set': ({ enabled, identifiers }) =>
      desktop.setSilentApplications(enabled ? identifiers : []),

    'POST /system-audio/mute': () => systemAudio.mute(),
    'POST /system-audio/restore': async asked => ({
      result: await systemAudio.restore(asked.record),
    }),

    'POST /phone-mic/config': asked => phone.configure(asked),
    'GET /phone-mic/status': () => phone.status(),
    'POST /phone-mic/pairing': asked => phone.startPairing(asked.ttlSeconds),
    'POST /phone-mic/pairing/cancel': () => phone.cancelPairing(),
    'POST /phone-mic/session-state': asked => phone.showSession(asked),

    'POST /debug/replay-asr': asked => replayRecording(asked, warm, emit),
    'POST /debug/probe-ws-connect': asked => probeConnection(asked),
  }
}
