import type { InputDevices } from './capture/input-devices'
import { probeConnection } from './debug/probe'
import { replayRecording } from './debug/replay'
import type { DesktopAccess } from './desktop-access'
import type { Emit } from './events'
import { RuntimeFailure } from './failure'
import type { PhoneMicrophone } from './phone/phone-microphone'
import * as requests from './requests'
import type { CommandTable } from './server'
import type { Dictations } from './session/dictations'
import type { SpeechChannel } from './stream/speech-channel'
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

/** Everything that the main process may ask of the program. */
export function createCommands(parts: CommandParts): CommandTable {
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
    'POST /targets/point': body => desktop.targetAt(requests.pointRequest.parse(body)),
    'POST /insert': body => desktop.insert(requests.insertRequest.parse(body)),
    'POST /targets/focus': body => desktop.focusPoint(requests.pointRequest.parse(body)),
    'POST /paste': async body => ({ pasted: await desktop.paste(requests.pasteRequest.parse(body)) }),
    'POST /submit': body => desktop.submit(requests.submitRequest.parse(body)),
    'POST /selection/read': () => desktop.readSelection(),
    'POST /text-context/read': () => desktop.readTextContext(),
    'POST /keyboard-observer/start': () => desktop.startKeyboardObserver(),
    'POST /keyboard-observer/stop': () => desktop.stopKeyboardObserver(),

    'POST /sessions/start': body => dictations.start(requests.startRequest.parse(body)),
    'POST /sessions/:id/online-asr/start': (body, id) =>
      dictations.attach(id, requests.attachRequest.parse(body)),
    'POST /sessions/:id/release-capture': (_, id) => dictations.releaseCapture(id),
    'POST /sessions/:id/stop': (body, id) => dictations.stop(id, requests.stopRequest.parse(body)),
    'POST /sessions/:id/cancel': (_, id) => dictations.cancel(id),
    'GET /sessions/:id/levels': (_, id) => dictations.levels(id),

    'POST /warm/up': body => {
      const request = requests.warmRequest.parse(body)
      if (!dictations.isStreaming) return warm.warmUp(request)
      throw new RuntimeFailure('active_asr_session', 'A dictation is using its stream', { status: 409 })
    },
    'POST /warm/drop': body => warm.drop(requests.warmDropRequest.parse(body).warmHandleId),
    'POST /channel/open': body => channel.open(requests.channelRequest.parse(body)),
    'POST /channel/token': body => channel.renewToken(requests.channelTokenRequest.parse(body).sessionToken),
    'POST /channel/close': () => channel.close(),
    'POST /channel/reconnect': () => channel.reconnect(),
    'GET /channel/status': () => ({ available: channel.isAvailable }),

    'POST /hotkeys/announce': body => desktop.announceHotkeys(requests.announceRequest.parse(body).hotkeys),
    'POST /hotkeys/register': body => desktop.registerHotkey(requests.hotkeyRequest.parse(body)),
    'POST /hotkeys/unregister': async body => ({
      ok: true,
      removed: await desktop.unregisterHotkey(requests.hotkeyIdRequest.parse(body).id),
    }),
    'POST /hotkeys/clear': () => desktop.clearHotkeys(),
    'POST /hotkeys/recording/start': () => desktop.startHotkeyRecording(),
    'POST /hotkeys/recording/stop': () => desktop.stopHotkeyRecording(),
    'POST /silent-mode/set': body => {
      const { enabled, identifiers } = requests.silentModeRequest.parse(body)
      return desktop.setSilentApplications(enabled ? identifiers : [])
    },

    'POST /system-audio/mute': () => systemAudio.mute(),
    'POST /system-audio/restore': async body => ({
      result: await systemAudio.restore(requests.restoreRequest.parse(body).record),
    }),

    'POST /phone-mic/config': body => phone.configure(requests.phoneConfigRequest.parse(body)),
    'GET /phone-mic/status': () => phone.status(),
    'POST /phone-mic/pairing': body =>
      phone.startPairing(requests.phonePairingRequest.parse(body).ttlSeconds),
    'POST /phone-mic/pairing/cancel': () => phone.cancelPairing(),
    'POST /phone-mic/session-state': body => phone.showSession(requests.phoneSessionRequest.parse(body)),

    'POST /debug/replay-asr': body => replayRecording(requests.replayRequest.parse(body), warm, emit),
    'POST /debug/probe-ws-connect': body => probeConnection(requests.probeRequest.parse(body)),
  }
}
