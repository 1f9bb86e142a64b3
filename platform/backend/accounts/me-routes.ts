import { z } from 'zod'
import type { Account } from '../data/records'
import type { Store } from '../data/store'
import { parse } from '../http/read-body'
import type { Routes } from '../http/routes'
import type { Accounts } from './accounts'

const profileSchema = z.object({ display_name: z.string().trim().max(64).nullable() })
const deviceSchema = z.object({ device_id: z.string() })
const styleSchema = z.object({
  style_influences: z.string().max(500),
  additional_context: z.string().max(1000),
  is_enabled: z.boolean(),
})

/** Routes to read and change the profile, the signed-in devices and the writing style of an account. */
export function meRoutes(accounts: Accounts, store: Store): Routes {
  return {
    'GET /v1/me/profile': accounts.authorised((_, { account }) => ({ json: profileOf(account) })),
    'PATCH /v1/me/profile': accounts.authorised(async (call, { account }) => {
      const { display_name } = parse(profileSchema, call.body)
      await store.change(() => {
        account.displayName = display_name || null
      })
      return { json: profileOf(account) }
    }),

    'GET /v1/me/devices': accounts.authorised((_, { account, signIn }) => ({
      json: {
        devices: account.signIns
          .filter(({ revoked }) => !revoked)
          .map(device => ({
            device_id: device.deviceId,
            platform: device.platform,
            app_version: device.appVersion,
            last_seen_at: device.lastSeenAt,
            created_at: device.createdAt,
            is_current: device === signIn,
          })),
      },
    })),
    'POST /v1/me/devices/logout': accounts.authorised(async (call, { account }) => {
      const { device_id } = parse(deviceSchema, call.body)
      await accounts.signOutDevice(account, device_id)
      return { json: { device_id } }
    }),

    'GET /v1/me/style-profile': accounts.authorised((_, { account }) => ({ json: account.style })),
    'PUT /v1/me/style-profile': accounts.authorised(async (call, { account }) => {
      const style = { ...parse(styleSchema, call.body), updated_at: new Date().toISOString() }
      await store.change(() => {
        account.style = style
      })
      return { json: account.style }
    }),
  }
}

const profileOf = (account: Account) => ({
  email: account.email,
  display_name: account.displayName,
  avatar_url: null,
  email_verified: account.verified,
  created_at: account.createdAt,
})
