import { randomUUID } from 'node:crypto'
import path from 'node:path'
import { Mutex } from 'async-mutex'
import type { Vault } from '#desktop/contract'
import { type PhoneMicStore, type PhoneMicStoredDevice, phoneMicStoreSchema } from '#shared/phone-mic/records'
import { JsonFileStore } from '../base/json-file-store'
import { sealDeviceKey, unsealDeviceKey } from './device-keys'

const REVOKED_WATCHES_KEPT = 64

export type NewDevice = Pick<
  PhoneMicStoredDevice,
  'deviceId' | 'kind' | 'parentDeviceId' | 'name' | 'model' | 'key'
>

/** Stores the paired phones and watches. Their keys are plain in memory and encrypted on disk. */
export class PhoneMicDeviceStore {
  readonly #file: JsonFileStore<PhoneMicStore>
  readonly #vault: Vault
  /** Runs changes one after the other, so that none overwrites another. */
  readonly #queue = new Mutex()

  constructor(folder: string, vault: Vault) {
    const empty = phoneMicStoreSchema.parse({})
    this.#file = new JsonFileStore(path.join(folder, 'devices.json'), phoneMicStoreSchema, empty)
    this.#vault = vault
  }

  read(): Promise<PhoneMicStore> {
    return this.#queue.runExclusive(() => this.#readUnlocked())
  }

  /** Adds a paired device. If it was paired before, its former entry is replaced. */
  addDevice(device: NewDevice, now = new Date()): Promise<PhoneMicStore> {
    const time = now.toISOString()
    return this.#mutate(store => ({
      ...store,
      devices: [
        ...store.devices.filter(({ deviceId }) => deviceId !== device.deviceId),
        { ...device, pairedAt: time, lastSeenAt: time },
      ],
      revokedWatchIds: store.revokedWatchIds.filter(id => id !== device.deviceId),
    }))
  }

  /** Removes a device. The watches of a phone are removed with it. */
  removeDevice(deviceId: string): Promise<PhoneMicStore> {
    return this.#mutate(store => {
      const isPhone = store.devices.some(device => device.deviceId === deviceId && device.kind === 'phone')
      const goes = (device: PhoneMicStoredDevice) =>
        device.deviceId === deviceId || (isPhone && device.parentDeviceId === deviceId)
      const watchIds = store.devices
        .filter(device => goes(device) && device.kind === 'watch')
        .map(watch => watch.deviceId)
      return {
        ...store,
        devices: store.devices.filter(device => !goes(device)),
        revokedWatchIds: [...new Set([...store.revokedWatchIds, ...watchIds])].slice(-REVOKED_WATCHES_KEPT),
      }
    })
  }

  touchDevice(deviceId: string, now = new Date()): Promise<PhoneMicStore> {
    const lastSeenAt = now.toISOString()
    return this.#mutate(store => ({
      ...store,
      devices: store.devices.map(device =>
        device.deviceId === deviceId ? { ...device, lastSeenAt } : device,
      ),
    }))
  }

  /** Stores the listener's port for the next start: devices look for this computer at the last port. */
  async setPreferredPort(port: number): Promise<void> {
    if (!Number.isInteger(port) || port < 1 || port > 65_535) return
    await this.#mutate(store => (store.preferredPort === port ? store : { ...store, preferredPort: port }))
  }

  flush(): Promise<void> {
    return this.#queue.runExclusive(() => this.#file.flush())
  }

  async #readUnlocked(): Promise<PhoneMicStore> {
    let stored = await this.#file.read()
    if (!stored.desktopId) stored = await this.#file.write({ ...stored, desktopId: randomUUID() })
    const devices = stored.devices.flatMap(device => {
      const key = unsealDeviceKey(this.#vault, device.key)
      return key ? [{ ...device, key }] : []
    })
    return { ...stored, devices }
  }

  /** Changes the store. Nothing is written if `change` returns the store itself. */
  #mutate(change: (store: PhoneMicStore) => PhoneMicStore): Promise<PhoneMicStore> {
    return this.#queue.runExclusive(async () => {
      const stored = await this.#readUnlocked()
      const changed = change(stored)
      if (changed === stored) return stored
      // Without encryption, the devices' stored keys can't be read now, but maybe later: keep them.
      if (!this.#vault.isAvailable() && (await this.#file.read()).devices.length > 0) {
        throw new Error('String encryption is not available')
      }
      const checked = phoneMicStoreSchema.parse(changed)
      const devices = checked.devices.map(device => ({
        ...device,
        key: sealDeviceKey(this.#vault, device.key),
      }))
      await this.#file.write({ ...checked, devices })
      return checked
    })
  }
}
