import type { PhoneMicDeviceKind, PhoneMicRuntimeDeviceStatus } from '#shared/phone-mic/records'

export interface LiveDevice {
  kind: PhoneMicDeviceKind
  connected: boolean
  available: boolean
  capturing: boolean
}

interface Entry extends LiveDevice {
  /** Tells how recent this state is: the number of changes to all devices up to it. */
  revision: number
}

/**
 * Marks when the runtime program was asked for the devices' states: later changes are newer than its reply.
 */
export interface RequestTime {
  epoch: number
  revision: number
}

const ABSENT: LiveDevice = { kind: 'phone', connected: false, available: false, capturing: false }

/** Current state of the paired devices, ending with the one that connected last. */
export class LiveDevices {
  #entries = new Map<string, Entry>()
  #epoch = 0
  #revision = 0

  get(deviceId: string): LiveDevice | undefined {
    return this.#entries.get(deviceId)
  }

  get now(): RequestTime {
    return { epoch: this.#epoch, revision: this.#revision }
  }

  /** Forgets all devices when no listener for phones runs. Replies to earlier status requests are ignored. */
  clear(): void {
    this.#epoch += 1
    this.#entries.clear()
  }

  /** Stores the state of a device. Returns true when the device is new, or has connected or disconnected. */
  mark(deviceId: string, change: Pick<LiveDevice, 'connected' | 'available'> & Partial<LiveDevice>): boolean {
    const before = this.#entries.get(deviceId)
    const hasCome = change.connected && !before?.connected
    if (hasCome) this.#entries.delete(deviceId)
    this.#revision += 1
    const { kind, capturing } = before ?? ABSENT
    this.#entries.set(deviceId, {
      kind,
      ...change,
      capturing: change.connected && !hasCome && capturing,
      revision: this.#revision,
    })
    return !before || before.connected !== change.connected
  }

  setCapturing(deviceId: string, capturing: boolean): void {
    const entry = this.#entries.get(deviceId)
    if (!entry?.connected) return
    this.#revision += 1
    this.#entries.set(deviceId, { ...entry, capturing, revision: this.#revision })
  }

  /**
   * Merges a status reply of the runtime program. Devices that have changed since the request keep their
   * newer state.
   */
  merge(
    reported: PhoneMicRuntimeDeviceStatus[],
    asked: RequestTime,
    isPaired: (deviceId: string) => boolean,
  ): void {
    if (asked.epoch !== this.#epoch) return
    const merged = new Map<string, Entry>()
    for (const { deviceId, kind, connected, available, capturing } of reported) {
      const entry = { kind, connected, available, capturing, revision: asked.revision }
      if (isPaired(deviceId)) merged.set(deviceId, entry)
    }
    for (const [deviceId, known] of this.#entries) {
      const entry = known.revision > asked.revision ? known : merged.get(deviceId)
      merged.delete(deviceId)
      if (entry && isPaired(deviceId)) merged.set(deviceId, entry)
    }
    this.#entries = merged
  }

  keepOnly(isPaired: (deviceId: string) => boolean): void {
    for (const deviceId of this.#entries.keys()) if (!isPaired(deviceId)) this.#entries.delete(deviceId)
  }

  /** Returns the devices, starting with the one that connected last. */
  byRecency(): [deviceId: string, device: LiveDevice][] {
    return [...this.#entries].reverse()
  }
}
