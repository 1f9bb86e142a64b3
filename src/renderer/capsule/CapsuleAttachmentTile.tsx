import { useState } from 'react'
import { buildAttachmentUrl } from '#shared/notes/attachment-url'
import type { NoteAttachment } from '#shared/notes/records'
import { attachmentExtensionLabel } from './capsule-state'

interface CapsuleAttachmentTileProps {
  sessionId: string
  attachment: NoteAttachment
}

/** An attached picture, or the extension of a file that can't be shown as one. */
export function CapsuleAttachmentTile({ sessionId, attachment }: CapsuleAttachmentTileProps) {
  const { kind, fileName } = attachment
  const [hasFailed, setFailed] = useState(false)
  return (
    <li className="capsule-tile" title={fileName}>
      {kind === 'image' && !hasFailed ? (
        <img
          src={buildAttachmentUrl(sessionId, attachment)}
          alt={fileName}
          loading="lazy"
          draggable={false}
          onError={() => setFailed(true)}
        />
      ) : (
        attachmentExtensionLabel(fileName)
      )}
    </li>
  )
}
