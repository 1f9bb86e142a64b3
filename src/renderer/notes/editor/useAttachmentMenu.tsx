import type { Editor } from '@tiptap/core'
import type { MouseEvent } from 'react'
import type { AttachmentRequest } from '#shared/notes/requests'
import { useDesktopApi } from '../../base/BridgeGate'
import { useI18n } from '../../base/i18n'
import { attachmentProblemText } from '../../note-text/attachment-problem'
import { useToast } from '../../widgets/toasts'
import { type ContextMenuEntry, useContextMenu } from '../../widgets/useContextMenu'
import { placesOfAttachment } from './attachment-nodes'
import { attachmentTargetFromElement } from './attachment-target'

/** Context menu for a picture or an attachment card in the text. */
export function useAttachmentMenu(editor: Editor | null) {
  const api = useDesktopApi()
  const { t } = useI18n()
  const toast = useToast()
  const menu = useContextMenu()

  const tellProblem = (message: string, reason?: string) =>
    toast.show(t(message), { subtitle: reason && t(attachmentProblemText(reason)), iconVariant: 'warn' })
  const openFile = async (attachment: AttachmentRequest) => {
    const answer = await api.openNoteAttachment(attachment).catch(() => null)
    if (!answer?.ok) tellProblem('打开附件失败', answer?.reason)
  }
  const saveElsewhere = async (attachment: AttachmentRequest) => {
    const answer = await api.exportNoteAttachment(attachment).catch(() => null)
    if (answer?.ok) toast.show(t('已保存'))
    else if (answer?.reason !== 'canceled') tellProblem('保存附件失败', answer?.reason)
  }

  return {
    state: menu.state,
    close: menu.close,
    open(event: MouseEvent) {
      const target = attachmentTargetFromElement(event.target as Element)
      if (!target) return
      const { sessionId, attachmentId } = target
      const attachment = { sessionId, attachmentId }
      const removal: ContextMenuEntry[] = [
        { kind: 'separator' },
        { label: t('删除附件'), danger: true, onClick: () => removeFromText(editor!, attachment) },
      ]
      menu.open(event, [
        { label: t('打开'), onClick: () => void openFile(attachment) },
        { label: t('保存至…'), onClick: () => void saveElsewhere(attachment) },
        ...(editor?.isEditable ? removal : []),
      ])
    },
  }
}

/** Removes a file from the text. The file itself stays, so that an undo can restore it. */
function removeFromText(editor: Editor, attachment: AttachmentRequest): void {
  const { doc, tr } = editor.state
  // Removes the file from its last place first, so that the positions before stay valid.
  for (const place of placesOfAttachment(doc, attachment).reverse()) {
    tr.delete(place, place + doc.nodeAt(place)!.nodeSize)
  }
  editor.view.dispatch(tr.scrollIntoView())
}
