import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import type { WebSocket } from 'ws'
import { isSameSecret, proofOf } from '../../phone/proof'
import type { CloseReason, Device, HelloFrame, PairFrame, UpFrame } from '../../phone/protocol'
import type { DeviceIdentity } from './connected-device'
import { readFrame, sendFrame } from './frames'
import type { PairingCode } from './pairing-code'

/** A device that doesn't send its next frame within this time is refused. Enough for a slow network. */
const PATIENCE_MS = 10_000

export interface KnownDevice extends DeviceIdentity {
  /** The secret that desktop and device share since the pairing: 32 bytes in Base64. */
  key: string
}

/** What the desktop needs to know to admit or refuse a device that connects. */
export interface AdmissionContext {
  fingerprint: string
  desktopId: string
  desktopName: string
  devices: readonly KnownDevice[]
  revokedWatchIds: readonly string[]
  pairing: PairingCode
  /** Resolves when the desktop has stored the new device; rejects when it doesn't. */
  save(device: Device, key: string): Promise<void>
}

export class Refusal extends Error {
  readonly reason: CloseReason

  constructor(reason: CloseReason) {
    super(reason)
    this.reason = reason
  }
}

/** Pairs a new device, or checks that a paired one knows its key. Rejects when the device is refused. */
export async function admitDevice(socket: WebSocket, doorkeeper: AdmissionContext): Promise<DeviceIdentity> {
  const first = await nextFrame(socket)
  if (first.type === 'pair') return pair(socket, doorkeeper, first)
  if (first.type === 'hello') return recognise(socket, doorkeeper, first)
  throw new Refusal('protocol_error')
}

async function pair(
  socket: WebSocket,
  { pairing, devices, desktopId, desktopName, save }: AdmissionContext,
  { code, device }: PairFrame,
): Promise<DeviceIdentity> {
  if (!pairing.accepts(code)) throw new Refusal('wrong_code')
  const hasParent = devices.some(
    ({ deviceId, kind }) => kind === 'phone' && deviceId === device.parentDeviceId,
  )
  if (device.kind === 'watch' && !hasParent) throw new Refusal('unknown_device')
  const key = randomBytes(32).toString('base64')
  await save(device, key).catch(() => {
    throw new Refusal('not_saved')
  })
  sendFrame(socket, { type: 'paired', desktopId, desktopName, key })
  return device
}

async function recognise(
  socket: WebSocket,
  { fingerprint, devices, revokedWatchIds, desktopName }: AdmissionContext,
  { deviceId, nonce: deviceNonce }: HelloFrame,
): Promise<DeviceIdentity> {
  const device = devices.find(known => known.deviceId === deviceId)
  if (!device) throw new Refusal(revokedWatchIds.includes(deviceId) ? 'revoked' : 'unknown_device')
  const desktopNonce = randomBytes(32).toString('base64')
  const shared = { key: device.key, fingerprint, deviceNonce, desktopNonce, deviceId }
  sendFrame(socket, { type: 'challenge', nonce: desktopNonce, proof: proofOf('desktop', shared) })
  const answer = await nextFrame(socket)
  if (answer.type !== 'proof') throw new Refusal('protocol_error')
  if (!isSameSecret(answer.proof, proofOf('device', shared))) throw new Refusal('wrong_proof')
  sendFrame(socket, { type: 'welcome', desktopName })
  return device
}

async function nextFrame(socket: WebSocket): Promise<UpFrame> {
  const patience = AbortSignal.timeout(PATIENCE_MS)
  const [message] = await once(socket, 'message', { signal: patience }).catch(() => {
    throw new Refusal('timeout')
  })
  const frame = readFrame(message)
  if (frame) return frame
  throw new Refusal('protocol_error')
}
