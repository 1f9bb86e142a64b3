import { styleProfileUpdateSchema } from '#shared/agent/records'
import type { AuthStore } from '../backend/auth-store'
import { answerWith, demoModeFailure, failure } from '../backend/results'
import { type DemoWorkspace, getDemoWorkspace, isDemoModeActive } from '../base/demo-state'
import { broadcastSnapshot, startBroadcast } from '../base/host'
import { mt } from '../base/language'
import type { RequestHandlers } from '../base/requests'
import type { AccountApi } from './account-api'
import type { AccountCache } from './account-cache'

interface ProfileServices {
  api: AccountApi
  store: AuthStore
  cache: AccountCache
}

/** Handles the pages' requests to read and change the profile, the devices and the style profile. */
export function profileRequests({ api, store, cache }: ProfileServices): RequestHandlers {
  return {
    async updateProfile(_page, { displayName = null }) {
      const demo = getDemoWorkspace()
      if (demo) {
        if (demo.account.profile) demo.account.profile.displayName = displayName?.trim() || null
        await broadcastSnapshot()
        return { ok: true }
      }
      const { email } = await store.read()
      return answerWith(
        'update-profile',
        () => api.patchProfile(displayName),
        async profile => {
          await cache.remember(email, profile)
          startBroadcast()
          return {}
        },
      )
    },

    async getDevices() {
      const demo = getDemoWorkspace()
      if (demo) return { ok: true, devices: structuredClone(demo.devices) }
      return answerWith(
        'get-devices',
        () => api.listAccountDevices(),
        ({ devices }) => ({ devices }),
      )
    },

    async logoutDevice(_page, { deviceId }) {
      const demo = getDemoWorkspace()
      if (demo) return removeDemoDevice(demo, deviceId)
      return answerWith(
        'logout-device',
        () => api.logoutAccountDevice(deviceId),
        () => ({ deviceId }),
      )
    },

    async getStyleProfile() {
      if (isDemoModeActive()) return demoModeFailure()
      return answerWith(
        'get-style-profile',
        () => api.fetchStyleProfile(),
        profile => ({ profile }),
      )
    },

    async putStyleProfile(_page, input) {
      if (isDemoModeActive()) return demoModeFailure()
      const update = styleProfileUpdateSchema.safeParse(input)
      if (!update.success) return failure('validation_error:style_profile', mt('请检查输入格式是否正确'))
      return answerWith(
        'put-style-profile',
        () => api.saveStyleProfile(update.data),
        profile => ({ profile }),
      )
    },
  }
}

function removeDemoDevice({ devices }: DemoWorkspace, deviceId: string) {
  const index = devices.findIndex(device => device.deviceId === deviceId && !device.isCurrent)
  if (index === -1) return failure('device_not_found', mt('移除设备失败'))
  devices.splice(index, 1)
  return { ok: true as const, deviceId }
}
