import { z } from 'zod'

export const authStatusSchema = z.enum(['unauthenticated', 'authenticated', 'pending_email_verification'])
export type AuthStatus = z.infer<typeof authStatusSchema>

export const userProfileSchema = z.object({
  email: z.string(),
  displayName: z.string().nullable().default(null),
  avatarUrl: z.string().nullable().default(null),
  emailVerified: z.boolean().default(false),
  createdAt: z.string().nullable().default(null),
})
export type UserProfile = z.infer<typeof userProfileSchema>

export const authStateSchema = z.object({
  status: authStatusSchema.default('unauthenticated'),
  /** Email address of the account, or the address that the user still has to verify. */
  email: z.string().nullable().default(null),
  profile: userProfileSchema.nullable().default(null),
  /** Whether the profile of the signed-in user is loaded, from the back end or the cache. */
  profileHydrated: z.boolean().default(false),
})
export type AuthState = z.infer<typeof authStateSchema>

export const deviceInfoSchema = z.object({
  deviceId: z.string(),
  name: z.string().optional(),
  platform: z.string().nullable().default(null),
  appVersion: z.string().nullable().default(null),
  lastSeenAt: z.string(),
  createdAt: z.string(),
  isCurrent: z.boolean(),
})
export type DeviceInfo = z.infer<typeof deviceInfoSchema>

export type AuthActionResult =
  { ok: true; status: string; email?: string } | { ok: false; code: string; message: string }

export type RecaptchaTokenResult = { ok: true; token: string } | { ok: false; error: string }
