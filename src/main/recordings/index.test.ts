import { expect, test, vi } from 'vitest'
import { DEFAULT_SETTINGS } from '#shared/settings/schema'
import { createRecordings } from '.'
import { temporaryRecordings } from './testing/temporary-recordings'

test.each([
  [0, 500, 1],
  [2048, 500, 1],
  [500, 0, 0],
  [500, 500, 0],
])('a limit changed from %s to %s MB is enforced %s times', async (before, after, times) => {
  const home = temporaryRecordings()
  const { feature, recordingsModule } = createRecordings({
    userDataFolder: home.folder,
    stores: home.stores,
    settings: { readUnlessLost: async () => after },
    dialogs: { open: async () => ({ canceled: true, filePaths: [] }) },
  })
  const enforce = vi.spyOn(recordingsModule, 'enforceStorageLimit').mockResolvedValue()
  await feature.settingsChanged?.({
    before: { ...DEFAULT_SETTINGS, storageLimitMB: before },
    after: { ...DEFAULT_SETTINGS, storageLimitMB: after },
    skipDictionarySync: false,
  })
  expect(enforce).toHaveBeenCalledTimes(times)
  home.remove()
})
