import { broadcastSnapshot } from '../base/host'
import type { RequestHandlers } from '../base/requests'
import type { FoldersStore } from '../database/stores'

export function folderRequests(folders: FoldersStore): RequestHandlers {
  return {
    async createFolder(_page, name) {
      await folders.create(name)
      return broadcastSnapshot()
    },
    async renameFolder(_page, { id, name }) {
      await folders.rename(id, name)
      return broadcastSnapshot()
    },
    async deleteFolder(_page, id) {
      await folders.remove(id)
      return broadcastSnapshot()
    },
  }
}
