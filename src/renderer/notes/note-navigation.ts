import type { Translate } from '#shared/i18n/translate'
import type { SettingsDraft } from '../base/settings-draft/settings-draft'
import type { ToastControls } from '../widgets/toasts'
import type { NotesPageStore } from './page-state'
import { type NoteSaveQueue, resolveSaveSessionHtml } from './saving/save-queue'

interface Surroundings {
  store: NotesPageStore
  queue: NoteSaveQueue
  draft: SettingsDraft
  toast: ToastControls
  t: Translate
}

/** Opens and closes notes, and saves the open note when the user leaves it. */
export function noteNavigation({ store, queue, draft, toast, t }: Surroundings) {
  /**
   * Returns false when the Markdown of the open note can't be converted. The note must stay open then, or the
   * user would not find the text again.
   */
  const leave = () => {
    const { surface } = store.read()
    if (surface.mode === 'list') return true
    const isReadable = resolveSaveSessionHtml(queue.getSession(surface.sessionId)).ok
    if (isReadable) void queue.flush(surface.sessionId).catch(() => {})
    else toast.show(t('无法解析 Markdown，请检查语法后再切换笔记'))
    return isReadable
  }
  const open = (sessionId: string) => {
    const { surface } = store.read()
    const isOpen = surface.mode === 'editor' && surface.sessionId === sessionId
    if (!isOpen && leave()) store.send({ type: 'surface.open', sessionId })
  }

  return {
    leave,
    open,
    openForWriting(sessionId: string) {
      draft.edit(settings =>
        settings.noteEditorMode === 'wysiwyg' ? settings : { ...settings, noteEditorMode: 'wysiwyg' },
      )
      open(sessionId)
    },
    close() {
      if (leave()) store.send({ type: 'surface.close' })
    },
  }
}
