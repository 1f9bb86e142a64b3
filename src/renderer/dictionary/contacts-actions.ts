import type { SystemContacts } from '#shared/settings/schema'
import type { DictionaryCollaborators } from './collaborators'
import { importFailure } from './import-failure'

/** Actions for the names that come from the system's contacts. */
export function contactsActions({ api, draft, store, toast, t }: DictionaryCollaborators) {
  const setContacts = (systemContacts: SystemContacts) =>
    draft.edit(settings => ({ ...settings, systemContacts }))

  const tellImported = ({ names, removedNames }: SystemContacts) => {
    const [count, excluded] = [names.length, removedNames.length]
    if (count === 0 && excluded === 0) toast.show(t('通讯录为空'))
    else if (count === 0) toast.show(t('通讯录中没有新姓名（{{excluded}} 个此前已手动移除）', { excluded }))
    else if (excluded > 0) {
      toast.show(t('已导入 {{count}} 个联系人姓名（{{excluded}} 个此前已移除，未导入）', { count, excluded }))
    } else toast.show(t('已导入 {{count}} 个联系人姓名', { count }))
  }

  return {
    async importContacts(): Promise<void> {
      if (!store.send({ type: 'contactsImport.begin' })) return
      try {
        // The import merges the new names into the stored settings: save pending edits first.
        await draft.flush()
        const { systemContacts } = (await api.importSystemContacts()).settings
        setContacts(systemContacts)
        tellImported(systemContacts)
      } catch (error) {
        toast.show(importFailure(error, t))
      } finally {
        store.send({ type: 'contactsImport.end' })
      }
    },

    /** Deletes the names imported from the contacts. The first call only asks for confirmation. */
    async clearContacts(): Promise<void> {
      if (!store.send({ type: 'contactsClear.request' })) return
      if (store.read().contactsPanel?.clear !== 'clearing') return
      let cleared = false
      try {
        await draft.flush()
        setContacts((await api.clearSystemContacts()).settings.systemContacts)
        cleared = true
      } catch (error) {
        console.error('[nuv-renderer] the names of the contacts could not be removed', error)
      }
      store.send({ type: 'contactsClear.end', cleared })
      toast.show(t(cleared ? '词库已清空' : '操作未完成，请重试。'))
    },

    /** Deletes one of the names imported from the contacts. Later imports leave it out. */
    removeContactName(name: string): void {
      const { systemContacts } = draft.read()!
      const names = systemContacts.names.filter(other => other !== name)
      setContacts({
        ...systemContacts,
        names,
        removedNames: [...new Set([...systemContacts.removedNames, name])],
        enabled: systemContacts.enabled && names.length > 0,
      })
    },

    toggleContacts: (enabled: boolean): void => setContacts({ ...draft.read()!.systemContacts, enabled }),
  }
}
