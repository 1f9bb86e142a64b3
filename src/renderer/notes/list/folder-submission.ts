import type { DesktopApi } from '#shared/desktop-api'
import type { NotesPageStore } from '../page-state'

type Api = Pick<DesktopApi, 'getSnapshot' | 'createFolder' | 'renameFolder'>

/** Creates or renames a folder with the name from the dialog. The list shows a new folder at once. */
export async function submitFolderName(api: Api, store: NotesPageStore, name: string): Promise<void> {
  const { folderDialog } = store.read()
  if (folderDialog.phase === 'rename') {
    const { folder } = folderDialog
    if (name !== folder.name) await api.renameFolder({ id: folder.id, name })
  } else if (folderDialog.phase === 'create') {
    const known = new Set((await api.getSnapshot()).folders.map(({ id }) => id))
    const { folders } = await api.createFolder(name)
    const created = folders.find(({ id }) => !known.has(id))
    if (created) store.send({ type: 'folder.set', folderFilter: created.id })
  }
}
