import { z } from 'zod'
import { deviceInfoSchema, userProfileSchema } from '#shared/account/records'
import { type StyleProfileUpdate, styleProfileSchema } from '#shared/agent/records'
import type { AuthorizedClient } from '../backend/authorized-client'
import { readReply } from '../backend/backend-reply'

const devicesReplySchema = z.object({ devices: z.array(deviceInfoSchema) })

/** Requests for the signed-in user's profile, devices and style profile. */
export class AccountApi {
  readonly #client: AuthorizedClient
  readonly #onRefreshed: () => void

  constructor(client: AuthorizedClient, onRefreshed: () => void) {
    this.#client = client
    this.#onRefreshed = onRefreshed
  }

  async getProfile() {
    return readReply(await this.#client.request('/v1/me/profile'), userProfileSchema)
  }

  async patchProfile(displayName: string | null) {
    const request = { method: 'PATCH', body: { display_name: displayName } }
    return readReply(await this.#client.request('/v1/me/profile', request), userProfileSchema)
  }

  async listAccountDevices() {
    return readReply(await this.#client.request('/v1/me/devices'), devicesReplySchema)
  }

  async logoutAccountDevice(deviceId: string) {
    const request = { method: 'POST', body: { device_id: deviceId } }
    return readReply(await this.#client.request('/v1/me/devices/logout', request), z.object({}))
  }

  async fetchStyleProfile() {
    const request = { onRefreshed: this.#onRefreshed }
    return readReply(await this.#client.request('/v1/me/style-profile', request), styleProfileSchema)
  }

  async saveStyleProfile({ styleInfluences, additionalContext, isEnabled }: StyleProfileUpdate) {
    const body = {
      style_influences: styleInfluences,
      additional_context: additionalContext,
      is_enabled: isEnabled,
    }
    const request = { method: 'PUT', body, onRefreshed: this.#onRefreshed }
    return readReply(await this.#client.request('/v1/me/style-profile', request), styleProfileSchema)
  }
}
