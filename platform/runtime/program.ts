import path from 'node:path'
import type { Emit } from '#shared/runtime/events'
import { InputDevices } from './capture/input-devices'
import { openMicrophone } from './capture/microphone'
import { recoverRecordings } from './capture/recording-file'
import { type CommandParts, type Commands, createCommands } from './commands'
import type { DesktopAccess, OpenDesktop } from './desktop-access'
import { log, messageOf } from './diagnostics'
import { noDesktop } from './no-desktop'
import { PhoneMicrophone } from './phone/phone-microphone'
import { serveCommands } from './server'
import { Dictations } from './session/dictations'
import { SpeechChannel } from './stream/speech-channel'
import { WarmStreams } from './stream/warm-streams'
import { SystemAudio } from './system-audio'

export interface RuntimeOptions {
  token: string
  version: string
  userDataFolder: string
  openDesktop: OpenDesktop
  emit: Emit
  /** Lets a test intercept the commands. */
  intercept?: (commands: Commands, parts: CommandParts) => Commands
}

export interface RunningProgram {
  port: number
  /**
   * Shuts the runtime program down. Resolves when the recordings are complete on disk, the speaker is
   * unmuted, and hotkeys, microphone and connections are released.
   */
  close(): Promise<void>
}

export async function startProgram(options: RuntimeOptions): Promise<RunningProgram> {
  const { token, version, userDataFolder, openDesktop, emit, intercept } = options
  const warm = new WarmStreams()
  const channel = new SpeechChannel(emit)
  const devices = new InputDevices(() => {
    emit({ event: 'audio-devices-changed' })
    void dictations.followDevices()
  })
  const [desktop] = await Promise.all([
    reachDesktop(openDesktop, emit),
    recoverRecordings(path.join(userDataFolder, 'recordings')),
  ])
  const phone = new PhoneMicrophone(emit)
  const systemAudio = new SystemAudio()
  const dictations = new Dictations({
    devices,
    openMicrophone,
    phone,
    desktop,
    channel,
    warm,
    userDataFolder,
    emit,
  })
  devices.watch()
  const parts = {
    devices,
    dictations,
    warm,
    channel,
    desktop,
    phone,
    systemAudio,
    emit,
  }
  const commands = createCommands(parts)
  const server = await serveCommands(token, intercept?.(commands, parts) ?? commands)
  emit({ event: 'runtime-ready', port: server.port, version })
  return {
    port: server.port,
    async close() {
      server.close()
      devices.close()
      warm.close()
      channel.close()
      await Promise.allSettled([dictations.close(), desktop.close(), systemAudio.close()])
      phone.close()
    },
  }
}

async function reachDesktop(openDesktop: OpenDesktop, emit: Emit): Promise<DesktopAccess> {
  try {
    return await openDesktop({
      targetChanged: () => emit({ event: 'target-changed' }),
      hotkeyPressed: id => emit({ event: 'hotkey-pressed', id }),
      hotkeyReleased: (id, durationMs, releasedAt) =>
        emit({ event: 'hotkey-released', id, duration_ms: durationMs, released_at: releasedAt }),
      hotkeyRecorded: recorded => emit({ event: 'hotkey-recorded', ...recorded }),
      permissionsChanged: () => emit({ event: 'permissions-changed' }),
      keyboardObserved: observed => emit({ event: 'keyboard-observed', ...observed }),
      lost: reason => log(`the desktop is gone: ${reason}`),
    })
  } catch (error) {
    log('no desktop could be opened', error)
    return noDesktop(messageOf(error))
  }
}
