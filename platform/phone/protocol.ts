/**
 * The protocol between the runtime program and a phone or watch that serves as the microphone.
 *
 * The connection is a WebSocket over TLS in the local network: JSON frames are text messages, sound is binary
 * messages of 16-bit little-endian mono PCM at 16 kHz. The runtime program has a self-signed certificate. Its
 * fingerprint (SHA-256 of the certificate, in hexadecimal) is part of the pairing link, and a device sends nothing
 * to a listener whose certificate has another one.
 *
 * Pairing: the link contains a code that is good for one device and for a short time. The desktop answers once it
 * has stored the device. From then on both share a key of 32 bytes that is never sent again.
 *
 *   up    pair
 *   down  paired
 *
 * Every later connection begins with a proof of that key from both sides (`proofOf`). It covers the fingerprint
 * that each side sees, so that nobody can intercept the connection.
 *
 *   up    hello → proof
 *   down  challenge → welcome
 *
 * A recording is started by the device (`start`) or by the desktop (`record`), and its sound follows at once. The
 * device sends `stop` after the last sound: because its user wants the text now, or in answer to `release`, with
 * which the desktop closes the microphone. `session` frames tell the device the state of its recording; after a
 * final phase (done, cancelled, error) the device sends no more sound of it.
 *
 *   up    start → sound … → stop
 *   down  session recording → session transcribing … → session done
 *
 *   up    sound … → stop
 *   down  record → release → session …
 *
 * The runtime program sends pings. A device that doesn't answer them, or that records without sending any sound,
 * has timed out.
 */

export type DeviceKind = 'phone' | 'watch'

export type Device = {
  deviceId: string
  kind: DeviceKind
  /** For a watch the id of the paired phone that passed the pairing link on to it; `null` for a phone. */
  parentDeviceId: string | null
  name: string
  model: string
}

export type PairFrame = { type: 'pair'; code: string; device: Device }
/** A nonce is 32 random bytes. Nonces, keys and proofs are sent in Base64. */
export type HelloFrame = { type: 'hello'; deviceId: string; nonce: string }
export type ProofFrame = { type: 'proof'; proof: string }

export type UpFrame =
  | PairFrame
  | HelloFrame
  | ProofFrame
  /**
   * Whether the device can record now. Before its first `status` frame, a phone counts as able to and a watch
   * doesn't.
   */
  | { type: 'status'; available: boolean }
  | { type: 'start'; captureId: string }
  | { type: 'stop'; captureId: string }
  /**
   * `reason` is set when the user didn't cancel the recording: they left the device's application, or its
   * screen went dark.
   */
  | { type: 'cancel'; captureId: string; reason?: 'background' | 'hidden' }
  /** The answer to `record` when the device can't record now. */
  | { type: 'refuse'; captureId: string; code: 'phone_busy' | 'phone_mic_denied' }

export type DownFrame =
  | { type: 'paired'; desktopId: string; desktopName: string; key: string }
  | { type: 'challenge'; nonce: string; proof: string }
  | { type: 'welcome'; desktopName: string }
  | { type: 'record'; captureId: string }
  | { type: 'release'; captureId: string }
  | { type: 'session'; captureId: string; phase: string; code?: string }
  /** The last frame before the desktop closes the connection. */
  | { type: 'closed'; reason: CloseReason }

export type CloseReason =
  /** The pairing code is wrong, used or expired: the user has to have the desktop show a new one. */
  | 'wrong_code'
  /** The desktop could not store the device; it is not paired. */
  | 'not_saved'
  /** The device isn't paired (any more), or a new watch names a phone that isn't. */
  | 'unknown_device'
  | 'wrong_proof'
  | 'protocol_error'
  | LossReason

/** Why the connection to an admitted device has ended. */
export type LossReason =
  | 'disconnected'
  | 'timeout'
  /** The same device has opened another connection, which replaces this one. */
  | 'replaced'
  /** The user has removed the device. */
  | 'revoked'
  /** The user doesn't want phones as microphones any more. */
  | 'disabled'
