/**
 * What a phone or watch and the runtime program say to each other when the device serves as the microphone.
 *
 * The line is a WebSocket over TLS on the local network: JSON frames are text messages, sound is binary messages of
 * 16-bit little-endian mono PCM at 16 kHz. The runtime program shows a certificate that it has signed itself. Its
 * fingerprint (SHA-256 of the certificate, in hexadecimal) stands in the pairing link, and a device says nothing to
 * a listener with another one.
 *
 * Pairing: the link holds a code that is good for one device and for a short time. The answer comes once the desktop
 * has stored the device. From then on both know a key of 32 bytes that never travels again.
 *
 *   up    pair
 *   down  paired
 *
 * Every later connection begins with a proof of that key from both sides (`proofOf`). It covers the fingerprint
 * that each side sees, so that nobody can stand between them.
 *
 *   up    hello → proof
 *   down  challenge → welcome
 *
 * A recording begins on the device (`start`) or on the desktop (`record`), and its sound follows at once. `stop`
 * says that all of its sound is sent: because its user wants the text now, or in answer to `release`, with which the
 * desktop closes the microphone. `session` tells what becomes of the recording; after a final phase (done,
 * cancelled, error) the device sends no more sound of it.
 *
 *   up    start → sound … → stop
 *   down  session recording → session transcribing … → session done
 *
 *   up    sound … → stop
 *   down  record → release → session …
 *
 * The runtime program pings; a device that doesn't answer, or records without sending any sound, has timed out.
 */

export type DeviceKind = 'phone' | 'watch'

export type Device = {
  deviceId: string
  kind: DeviceKind
  /** Of a watch: the paired phone from which it has the link. */
  parentDeviceId: string | null
  name: string
  model: string
}

export type PairFrame = { type: 'pair'; code: string; device: Device }
/** The nonces are 32 random bytes, as the key and the proofs in Base64. */
export type HelloFrame = { type: 'hello'; deviceId: string; nonce: string }
export type ProofFrame = { type: 'proof'; proof: string }

export type UpFrame =
  | PairFrame
  | HelloFrame
  | ProofFrame
  /** Whether it could record now. Until it says so, a phone can and a watch can't. */
  | { type: 'status'; available: boolean }
  | { type: 'start'; captureId: string }
  | { type: 'stop'; captureId: string }
  /** With a reason when it was not the user: the device's application was left, or its screen went dark. */
  | { type: 'cancel'; captureId: string; reason?: 'background' | 'hidden' }
  /** In answer to `record`. */
  | { type: 'refuse'; captureId: string; code: 'phone_busy' | 'phone_mic_denied' }

export type DownFrame =
  | { type: 'paired'; desktopId: string; desktopName: string; key: string }
  | { type: 'challenge'; nonce: string; proof: string }
  | { type: 'welcome'; desktopName: string }
  | { type: 'record'; captureId: string }
  | { type: 'release'; captureId: string }
  | { type: 'session'; captureId: string; phase: string; code?: string }
  /** The last frame before the desktop hangs up. */
  | { type: 'closed'; reason: CloseReason }

export type CloseReason =
  /** No such code, or no longer: the user has to show a new one. */
  | 'wrong_code'
  /** The desktop could not store the device; it is not paired. */
  | 'not_saved'
  /** The desktop doesn't know the device (any more): its key is of no use. */
  | 'unknown_device'
  | 'wrong_proof'
  | 'protocol_error'
  | LossReason

/** Why a connection ended that was good until then. */
export type LossReason =
  | 'disconnected'
  | 'timeout'
  /** The same device has connected anew. */
  | 'replaced'
  /** The user has removed the device. */
  | 'revoked'
  /** The user doesn't want phones as microphones any more. */
  | 'disabled'
