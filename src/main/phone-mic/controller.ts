import {
  type PhoneMicDeviceKind,
  type PhoneMicState,
  type PhoneMicStore,
  phoneMicStateSchema,
} from '#shared/phone-mic/records'
import type { WireEvents } from '#shared/runtime/events'
import type { UserSettings } from '#shared/settings/schema'
import { devLog } from '../base/dev-log'
import { broadcastSessionSnapshot } from '../base/host'
import type { DictationSource } from '../base/phone-microphone'
import { singleFlight } from '../base/single-flight'
import type { RuntimeClient } from '../runtime/client'
import type { SettingsStore } from '../settings/settings-store'
import type { PhoneMicDeviceStore } from './device-store'
import { resolveDictationInput } from './input'
import { LiveDevices } from './live-devices'

type Listener = Omit<PhoneMicState, 'devices' | 'revokedWatchIds'>

const { devices: _, revokedWatchIds: __, ...NOT_LISTENING } = phoneMicStateSchema.parse({})

export interface PhoneMicControllerDeps {
  runtime: RuntimeClient
  store: PhoneMicDeviceStore
  /** Folder in which the runtime program stores the certificate of its listener for phones. */
  stateDir: string
  settings: Pick<SettingsStore, 'read'>
  desktopName(): Promise<string>
  /** Adds the firewall rule that lets phones in, if it is missing. Only set on Windows. */
  ensureLanAccess?(): Promise<boolean>
  /**
   * Called when a paired device couldn't be stored: the user must know, since the phone says it is paired.
   */
  couldNotSave(): void
}

/**
 * Configures the runtime program's listener for phones by the settings, and keeps track of paired devices.
 */
export class PhoneMicController {
  readonly live = new LiveDevices()
  readonly #deps: PhoneMicControllerDeps
  #listener: Listener = NOT_LISTENING
  /** Contents of the device store, as last read or written. */
  #stored: PhoneMicStore | null = null
  #isEnabled = false
  /**
   * Whether the firewall lets phones in. Checked once, and again only with `checkLanAccess`, since the check
   * may ask the user.
   */
  #lanAccess: { isAllowed?: boolean } = {}
  readonly #sync = singleFlight(() => this.#syncOnce())

  constructor(deps: PhoneMicControllerDeps) {
    this.#deps = deps
  }

  get listener(): Listener {
    return this.#listener
  }

  getState(): PhoneMicState {
    const devices = (this.#stored?.devices ?? []).map(({ key: _, ...device }) => {
      const { connected = false, available = false, capturing = false } = this.live.get(device.deviceId) ?? {}
      return { ...device, connected, available, capturing }
    })
    return { ...this.#listener, devices, revokedWatchIds: this.#stored?.revokedWatchIds ?? [] }
  }

  /** Brings the listener for phones in line with the settings and the paired devices. */
  syncConfig({ checkLanAccess = false } = {}): Promise<void> {
    if (checkLanAccess) this.#lanAccess = {}
    return this.#sync()
  }

  resolveDictationSource({ phoneMic }: UserSettings, hasLocalInput: boolean): DictationSource {
    const stored = new Map(this.#stored?.devices.map(device => [device.deviceId, device.kind]))
    return resolveDictationInput({
      settings: phoneMic,
      hasLocalInput,
      pairedKinds: new Set(stored.values()),
      devices: this.live.byRecency().flatMap(([deviceId, { connected, available }]) => {
        const kind = stored.get(deviceId)
        return kind ? [{ deviceId, kind, connected, available }] : []
      }),
    })
  }

  deviceKind(deviceId: string): PhoneMicDeviceKind {
    return this.#find(deviceId)?.kind ?? this.live.get(deviceId)?.kind ?? 'phone'
  }

  async removeDevice(deviceId: string): Promise<void> {
    this.#stored = await this.#deps.store.removeDevice(deviceId)
    this.live.keepOnly(id => this.#find(id) !== undefined)
    await this.syncConfig()
  }

  // Handlers for what the runtime program reports about phones, watches and its listener for them.

  async devicePaired({ deviceId, kind, ...device }: WireEvents['phone-mic-paired']): Promise<void> {
    try {
      this.#stored = await this.#deps.store.addDevice({ deviceId, kind, ...device })
    } catch (error) {
      devLog('[nuv][phone-mic] save paired device failed:', error)
      this.#deps.couldNotSave()
      return
    }
    if (!this.live.get(deviceId)) {
      this.live.mark(deviceId, { kind, connected: true, available: kind !== 'watch' })
    }
    broadcast()
    await this.syncConfig()
  }

  async deviceChanged({
    deviceId,
    kind,
    connected,
    available,
  }: WireEvents['phone-mic-device']): Promise<void> {
    const hasComeOrGone = this.live.mark(deviceId, { kind, connected, available })
    broadcast()
    if (!hasComeOrGone || !this.#find(deviceId)) return
    // Ignore a failure: only the time when the device was last seen is stored, which is just displayed.
    this.#stored = await this.#deps.store.touchDevice(deviceId).catch(() => this.#stored)
    broadcast()
  }

  /** Marks a device that was lost while recording as disconnected. */
  deviceLost(deviceId: string): void {
    this.live.mark(deviceId, { connected: false, available: false })
    broadcast()
  }

  listenerChanged({ listening, port, error }: WireEvents['phone-mic-listener']): void {
    this.#listener = {
      ...this.#listener,
      listening,
      port: port ?? this.#listener.port,
      runtimeError: !listening && this.#isEnabled ? (error ?? null) : null,
    }
    if (listening) this.#keepPort(port)
    else this.live.clear()
    broadcast()
  }

  #find(deviceId: string) {
    return this.#stored?.devices.find(device => device.deviceId === deviceId)
  }

  async #syncOnce(): Promise<void> {
    const { runtime, settings, store } = this.#deps
    this.#isEnabled = (await settings.read()).phoneMic.enabled
    this.#stored = await store.read()
    if (runtime.isReady) await this.#configureListener(this.#stored)
    else this.#listener = NOT_LISTENING
    if (!this.#listener.listening) this.live.clear()
    broadcast()
  }

  async #configureListener({
    desktopId,
    preferredPort,
    devices,
    revokedWatchIds,
  }: PhoneMicStore): Promise<void> {
    const { runtime, stateDir, desktopName } = this.#deps
    const isEnabled = this.#isEnabled
    const lanAccessBlocked = isEnabled && !(await this.#mayUseLan())
    const enabled = isEnabled && !lanAccessBlocked
    try {
      const { error, ...reply } = await runtime.configurePhoneMic({
        enabled,
        desktopId,
        desktopName: await desktopName(),
        stateDir,
        preferredPort,
        devices: devices.map(({ deviceId, name, key, kind, parentDeviceId }) => ({
          deviceId,
          name,
          key,
          kind,
          parentDeviceId,
        })),
        revokedWatchIds,
      })
      const runtimeError = enabled && !reply.listening ? (error ?? null) : null
      this.#listener = { ...reply, runtimeError, lanAccessBlocked }
      if (reply.listening) {
        this.#keepPort(reply.port)
        await this.#refreshLiveDevices()
      }
    } catch (error) {
      devLog('[nuv][phone-mic] config failed:', error)
      const runtimeError = isEnabled ? (error as Error).message : null
      this.#listener = { ...NOT_LISTENING, runtimeError, lanAccessBlocked }
    }
  }

  async #mayUseLan(): Promise<boolean> {
    const { ensureLanAccess } = this.#deps
    const asked = this.#lanAccess
    if (!ensureLanAccess) return true
    asked.isAllowed ??= await ensureLanAccess().catch(error => {
      devLog('[nuv][phone-mic] firewall rule failed:', error)
      return false
    })
    return asked.isAllowed
  }

  async #refreshLiveDevices(): Promise<void> {
    const asked = this.live.now
    try {
      const { devices } = await this.#deps.runtime.getPhoneMicStatus()
      this.live.merge(devices, asked, deviceId => this.#find(deviceId) !== undefined)
    } catch (error) {
      devLog('[nuv][phone-mic] status failed:', error)
    }
  }

  #keepPort(port: number | null): void {
    if (port === null) return
    this.#deps.store
      .setPreferredPort(port)
      .catch(error => devLog('[nuv][phone-mic] persist port failed:', error))
  }
}

/** Sends the pages a snapshot without its side effects: windows and menus don't depend on phones. */
function broadcast(): void {
  broadcastSessionSnapshot({ skipSideEffects: true })
}
