/*
 * Checks PhoneMicDeviceStore against a real `devices.json` in a temporary folder, with a fake
 * vault whose encryption a test can switch off through `canSeal`. Tests either go through the
 * store or write and read the file directly, which shows what differs between memory and disk:
 * keys, dropped devices and remembered watches. Each test gets a new folder and store.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createFakeDesktop } from '../base/testing/fake-desktop'
import { type NewDevice, PhoneMicDeviceStore } from './device-store'

const key = Buffer.alloc(32, 7).toString('base64')
const phone: NewDevice = { deviceId: 'p', kind: 'phone', parentDeviceId: null, name: 'Phone', model: '', key }
const watch: NewDevice = { ...phone, deviceId: 'w', kind: 'watch', parentDeviceId: 'p' }

let folder: string
let store: PhoneMicDeviceStore
/**
 * `canSeal` is looked up at each call, so it may be declared below and changed during a test.
 */
const vault = { ...createFakeDesktop().vault, isAvailable: () => canSeal }
let canSeal: boolean

beforeEach(async () => {
  canSeal = true
  folder = await mkdtemp(path.join(tmpdir(), 'device-store-'))
  store = new PhoneMicDeviceStore(folder, vault)
})
afterEach(() => rm(folder, { recursive: true }))

const file = () => path.join(folder, 'devices.json')
const onDisk = async () => JSON.parse(await readFile(file(), 'utf8'))
const ids = (devices: { deviceId: string }[]) => devices.map(({ deviceId }) => deviceId)

test('the computer creates its id once and keeps it', async () => {
  const { desktopId } = await store.read()
  expect(desktopId).toMatch(/^[\da-f-]{36}$/)
  // A second store on the same folder has to find the id in the file.
  expect((await new PhoneMicDeviceStore(folder, vault).read()).desktopId).toBe(desktopId)
})

test('keys are plain in memory and encrypted on disk', async () => {
  expect((await store.addDevice(phone)).devices[0]?.key).toBe(key)
  expect((await onDisk()).devices[0].key).not.toBe(key)
  expect((await store.read()).devices[0]?.key).toBe(key)
})

test('a key that was stored unencrypted is encrypted at the next change, and a device with an unreadable key is dropped', async () => {
  const stored = { ...phone, pairedAt: '2026-01-01' }
  // 'no key' contains a space, so it is neither valid Base64 nor something the vault can open.
  // Reading only hides that device; the next change writes the list without it.
  await writeFile(file(), JSON.stringify({ devices: [stored, { ...stored, deviceId: 'x', key: 'no key' }] }))
  expect(ids((await store.read()).devices)).toEqual(['p'])
  await store.touchDevice('p', new Date('2026-02-02'))
  const { devices } = await onDisk()
  expect(devices).toMatchObject([{ deviceId: 'p', lastSeenAt: '2026-02-02T00:00:00.000Z' }])
  expect(devices[0].key).not.toBe(key)
})

test('without encryption nothing is saved, and devices that were saved before are not lost', async () => {
  canSeal = false
  await expect(store.addDevice(phone)).rejects.toThrow('not available')
  canSeal = true
  await store.addDevice(phone)
  canSeal = false
  expect((await store.read()).devices).toEqual([])
  // The file still holds a device whose key can't be read now. Writing the port would save the
  // empty list over it, so the store refuses.
  await expect(store.setPreferredPort(4000)).rejects.toThrow('not available')
  canSeal = true
  expect(ids((await store.read()).devices)).toEqual(['p'])
})

test('removing a phone removes its watches, and a removed watch is remembered until it is paired again', async () => {
  // The changes start together but run one by one, so none is lost. 'other' belongs to phone 'q'
  // and must survive the removal of 'p'.
  await Promise.all(
    [phone, watch, { ...watch, deviceId: 'other', parentDeviceId: 'q' }].map(one => store.addDevice(one)),
  )
  const left = await store.removeDevice('p')
  expect(ids(left.devices)).toEqual(['other'])
  expect(left.revokedWatchIds).toEqual(['w'])
  expect((await store.removeDevice('other')).revokedWatchIds).toEqual(['w', 'other'])
  expect((await store.addDevice(watch)).revokedWatchIds).toEqual(['other'])
})

test('the last 64 removed watches are remembered', async () => {
  const revokedWatchIds = Array.from({ length: 70 }, (_, index) => `w${index}`)
  await writeFile(file(), JSON.stringify({ revokedWatchIds }))
  await store.addDevice(watch)
  // 70 ids and 'w' make 71. The oldest 7 go, which leaves w7 to w69, 63 ids, and 'w'.
  expect((await store.removeDevice('w')).revokedWatchIds).toEqual([...revokedWatchIds.slice(7), 'w'])
})

test('only a valid port is stored', async () => {
  await store.setPreferredPort(4000)
  // Below 1, above 65535 and not whole: each is ignored without an error.
  for (const port of [0, 70_000, 1.5]) await store.setPreferredPort(port)
  expect((await store.read()).preferredPort).toBe(4000)
})
