import { type AuthState, authStateSchema, type DeviceInfo, deviceInfoSchema } from '#shared/account/records'
import { DEMO_EMAIL, isoAfterDays } from '#shared/demo/records'
import type { ResolvedUiLanguage } from '#shared/i18n/translate'
import { DEMO_WORKSPACE_CONTENT } from './content'

const DEMO_DEVICES = [
  { name: 'MacBook Pro', deviceId: 'demo-macbook', platform: 'darwin', isCurrent: true },
  { name: 'Windows Studio', deviceId: 'demo-windows', platform: 'win32', isCurrent: false },
  { name: 'Mac mini', deviceId: 'demo-mini', platform: 'darwin', isCurrent: false },
]

export function buildDemoAccount(
  locale: ResolvedUiLanguage,
  now: number,
): { account: AuthState; devices: DeviceInfo[] } {
  return {
    account: authStateSchema.parse({
      status: 'authenticated',
      email: DEMO_EMAIL,
      profileHydrated: true,
      profile: {
        email: DEMO_EMAIL,
        displayName: DEMO_WORKSPACE_CONTENT[locale].name,
        emailVerified: true,
        createdAt: isoAfterDays(now, -230),
      },
    }),
    devices: DEMO_DEVICES.map((device, index) =>
      deviceInfoSchema.parse({
        ...device,
        appVersion: '8.5.0',
        lastSeenAt: isoAfterDays(now, -(2.4 * index + 0.01)),
        createdAt: isoAfterDays(now, -130 + 19 * index),
      }),
    ),
  }
}
