import { authStateSchema } from '#shared/records/account'
import type { Host } from '../base/host'
import { mt } from '../base/language'
import type { SnapshotHost } from './snapshot/broadcast'

/** What the host operations answer whose feature is not installed: nobody is signed in, nothing can record. */
export const withoutFeatures: Omit<Host, keyof SnapshotHost> = {
  buildAuthState: async () => authStateSchema.parse({}),
  handleAuthRevocation: async () => false,
  async startSession() {
    throw new Error(mt('运行时尚未就绪'))
  },
  stopSession: async () => null,
  cancelSession: async () => {},
  registerEscapeCancel() {},
  unregisterEscapeCancel() {},
  async unregisterActionHotkeys() {},
}
