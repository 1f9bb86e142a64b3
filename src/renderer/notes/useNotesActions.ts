import { useMemo } from 'react'
import type { NoteColorTag } from '#shared/notes/colors'
import type { NoteEntry } from '#shared/notes/records'
import { htmlToText } from '#shared/text/html-to-text'
import { useDesktopApi } from '../base/BridgeGate'
import { useI18n } from '../base/i18n'
import { useSettingsDraft } from '../base/settings-draft/settings'
import { useToast } from '../widgets/toasts'
import { createNoteInFolder } from './create-note'
import { submitNotesConfirm } from './list/confirm-submission'
import { submitFolderName } from './list/folder-submission'
import type { Trash } from './list/useTrash'
import { noteNavigation } from './note-navigation'
import { folderForNewNotes, type NoteConfirmAction, type NotesPageStore, notesViewOf } from './page-state'
import { newestNoteMarkdown, newestNoteText } from './saving/newest-text'
import { getNoteSaveQueue } from './saving/save-queue'
import { useNoteExport } from './saving/useNoteExport'

const COPIED_FLAG_MS = 1500

export type NotesActions = ReturnType<typeof useNotesActions>

/** Actions on notes, for their list and for the page of the open note. Each shows a toast when it fails. */
export function useNotesActions(store: NotesPageStore, forgetDeleted: Trash['forget']) {
  const api = useDesktopApi()
  const toast = useToast()
  const draft = useSettingsDraft()
  const { t } = useI18n()
  const exports = useNoteExport(store)

  return useMemo(() => {
    const queue = getNoteSaveQueue()
    const navigation = noteNavigation({ store, queue, draft, toast, t })
    let copiedTimer: ReturnType<typeof setTimeout>
    let isCreating = false

    const attempt = async (work: () => Promise<unknown>) => {
      try {
        await work()
      } catch (error) {
        console.error('[nuv-renderer] a request of the notes screen failed', error)
        toast.show(t('出错了，请重试。'))
      }
    }

    const createNote = () => createNoteInFolder(api, folderForNewNotes(store.read()))

    const importMarkdown = async () => {
      const pick = await api.pickMarkdownNote()
      if (pick.canceled) return
      if ('error' in pick) throw new Error(pick.error)
      if (!pick.markdown) return
      const { importMarkdownNote } = await import('./import-note')
      const answer = await importMarkdownNote(api, createNote, pick)
      if (!answer.ok && answer.reason === 'store-failed') return void toast.show(t('保存失败，请重试'))
      if (!answer.ok) throw new Error(answer.reason)
      navigation.openForWriting(answer.sessionId)
      toast.show(t(answer.assetFailCount ? '正文已导入，部分本地图片未能加入附件' : '已导入笔记'))
    }

    const copy = (kind: 'text' | 'markdown', note: NoteEntry, read: () => string | Promise<string>) =>
      attempt(async () => {
        await navigator.clipboard.writeText(await read())
        store.send({ type: 'copied.set', copied: { kind, sessionId: note.sessionId } })
        clearTimeout(copiedTimer)
        copiedTimer = setTimeout(
          () => store.send({ type: 'copied.set', copied: { kind: 'none' } }),
          COPIED_FLAG_MS,
        )
      })

    return {
      open: navigation.open,
      close: navigation.close,

      /** Creates a note and opens it. A double click creates only one. */
      create: () =>
        attempt(async () => {
          if (isCreating || !navigation.leave()) return
          isCreating = true
          try {
            if (notesViewOf(store.read()) === 'trash') store.send({ type: 'folder.set', folderFilter: 'all' })
            const sessionId = await createNote()
            if (!sessionId) throw new Error('There is no new note')
            navigation.openForWriting(sessionId)
          } finally {
            isCreating = false
          }
        }),

      importMarkdown: async () => {
        if (!store.send({ type: 'transfer.start', phase: 'importing' })) return
        try {
          await importMarkdown()
        } catch (error) {
          console.error('[nuv-renderer] a Markdown file could not be imported', error)
          toast.show(t('无法解析该 Markdown 文件'))
        } finally {
          store.send({ type: 'transfer.finish' })
        }
      },

      copyText: (note: NoteEntry) => copy('text', note, () => htmlToText(newestNoteText(note))),
      copyMarkdown: (note: NoteEntry) => copy('markdown', note, () => newestNoteMarkdown(note, 'keep')),

      exportText: exports.handleExportText,
      exportMarkdownBundle: exports.handleExportMarkdownBundle,
      exportSelectedMarkdown: exports.exportSelectedMarkdown,

      exportRecordings: (sessionIds: string[]) =>
        attempt(async () => {
          if (sessionIds.length === 0 || !store.send({ type: 'transfer.start', phase: 'exporting' })) return
          await api.exportNoteRecordings(sessionIds).finally(() => store.send({ type: 'transfer.finish' }))
        }),

      changeColor: ({ sessionId }: NoteEntry, colorTag: NoteColorTag) =>
        attempt(() => api.updateNoteColor({ sessionId, colorTag })),

      moveToFolder: ({ sessionId }: NoteEntry, folderId: string | null) =>
        attempt(() => api.moveNoteToFolder({ sessionId, folderId })),

      restore: ({ sessionId }: NoteEntry) =>
        attempt(async () => {
          await api.restoreNote(sessionId)
          forgetDeleted(note => note.sessionId === sessionId)
        }),

      confirm: (action: NoteConfirmAction) => void store.send({ type: 'confirm.open', action }),

      submitConfirm: () =>
        attempt(() => submitNotesConfirm({ api, store, forgetDeleted, saveNote: id => queue.flush(id) })),

      submitFolderName: (name: string) => attempt(() => submitFolderName(api, store, name)),
    }
  }, [api, toast, draft, t, exports, store, forgetDeleted])
}
