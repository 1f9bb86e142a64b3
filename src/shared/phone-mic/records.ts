import { z } from 'zod'

// Devices without a kind were paired before watches were supported: they are phones.
export const phoneMicDeviceKindSchema = z.enum(['phone', 'watch']).catch('phone')
export type PhoneMicDeviceKind = z.infer<typeof phoneMicDeviceKindSchema>

/** Id of the phone through which a watch was paired. `null` for a phone. */
const parentDeviceIdSchema = z.string().nullable().default(null)

const liveStatus = {
  connected: z.boolean().default(false),
  available: z.boolean().default(false),
  capturing: z.boolean().default(false),
}

export const phoneMicStoredDeviceSchema = z.object({
  kind: phoneMicDeviceKindSchema,
  parentDeviceId: parentDeviceIdSchema,
  deviceId: z.string().min(1),
  name: z.string().default(''),
  model: z.string().default(''),
  /** Pairing key: encrypted in the file, plain in memory. */
  key: z.string().min(1),
  pairedAt: z.string(),
  lastSeenAt: z.string().nullable().default(null),
})
export type PhoneMicStoredDevice = z.infer<typeof phoneMicStoredDeviceSchema>

export const phoneMicStoreSchema = z.object({
  /** Id of this computer, by which paired devices recognise it. */
  desktopId: z.string().default(''),
  /** Port on which the runtime program last listened for phones. */
  preferredPort: z.int().min(0).max(65_535).default(0).catch(0),
  devices: z.array(phoneMicStoredDeviceSchema).default([]),
  /** Ids of watches that the user has removed. */
  revokedWatchIds: z.array(z.string()).default([]),
})
export type PhoneMicStore = z.infer<typeof phoneMicStoreSchema>

// Replies of the runtime program's listener for phones.

export const phoneMicConfigReplySchema = z.object({
  listening: z.boolean(),
  port: z.int().nullable().default(null),
  /** Fingerprint of the certificate that the runtime program presents to phones. */
  fingerprint: z.string().nullable().default(null),
  addresses: z.array(z.string()).default([]),
  error: z.string().nullable().optional(),
})
export type PhoneMicConfigReply = z.infer<typeof phoneMicConfigReplySchema>

export const phoneMicRuntimeDeviceStatusSchema = z.object({
  kind: phoneMicDeviceKindSchema,
  parentDeviceId: parentDeviceIdSchema,
  deviceId: z.string(),
  ...liveStatus,
})
export type PhoneMicRuntimeDeviceStatus = z.infer<typeof phoneMicRuntimeDeviceStatusSchema>

export const phoneMicStatusReplySchema = phoneMicConfigReplySchema.extend({
  devices: z.array(phoneMicRuntimeDeviceStatusSchema).default([]),
})
export type PhoneMicStatusReply = z.infer<typeof phoneMicStatusReplySchema>

export const phoneMicPairingReplySchema = z.object({
  code: z.string().min(1),
  /** Time at which the pairing code expires, in seconds since the epoch. */
  expiresAt: z.number(),
})
export type PhoneMicPairingReply = z.infer<typeof phoneMicPairingReplySchema>

/** Link that the user scans as a QR code to pair a device. */
export interface PhoneMicPairingLink extends PhoneMicPairingReply {
  url: string
}

// State of the phone microphones for pages.

export const phoneMicDeviceViewSchema = z.object({
  kind: phoneMicDeviceKindSchema,
  parentDeviceId: parentDeviceIdSchema,
  deviceId: z.string(),
  name: z.string(),
  model: z.string().default(''),
  pairedAt: z.string(),
  lastSeenAt: z.string().nullable().default(null),
  ...liveStatus,
})
export type PhoneMicDeviceView = z.infer<typeof phoneMicDeviceViewSchema>

export const phoneMicStateSchema = z.object({
  listening: z.boolean().default(false),
  port: z.int().nullable().default(null),
  fingerprint: z.string().nullable().default(null),
  addresses: z.array(z.string()).default([]),
  /** Why the runtime program doesn't listen for phones although phone microphones are switched on. */
  runtimeError: z.string().nullable().default(null),
  lanAccessBlocked: z.boolean().default(false),
  devices: z.array(phoneMicDeviceViewSchema).default([]),
  revokedWatchIds: z.array(z.string()).default([]),
})
export type PhoneMicState = z.infer<typeof phoneMicStateSchema>
